/** For what is kept: a short `Buffer` is otherwise a piece of a block of 64 KB, and holds on to all of it. */
export function ownBytes(content: string | Uint8Array): Buffer {
  const bytes = Buffer.allocUnsafeSlow(Buffer.byteLength(content))
  if (typeof content === 'string') bytes.write(content)
  else bytes.set(content)
  return bytes
}
