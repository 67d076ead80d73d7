import { extname, isAbsolute, relative, resolve } from 'node:path'

/** The file that the path of an address names; null when it would lie outside the folder. */
export function fileInFolder(folder: string, pathname: string): string | null {
  try {
    const path = resolve(folder, `.${decodeURIComponent(pathname)}`)
    const inside = relative(folder, path)
    return inside.startsWith('..') || isAbsolute(inside) ? null : path
  } catch {
    return null
  }
}

export function contentType(path: string): string {
  return contentTypes[extname(path).toLowerCase()] ?? 'application/octet-stream'
}

const contentTypes: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
}
