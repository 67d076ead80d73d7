import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: 'app/ui',
  // The window answers the page's requests from a folder, at an origin of its own.
  base: './',
  plugins: [react()],
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    // The window's browser is always a current Chromium.
    target: 'chrome125',
    modulePreload: { polyfill: false },
    // Lazily loaded panels share classes: one sheet keeps the order of their rules.
    cssCodeSplit: false,
    // The minifier folds animation-timeline into the shorthand, where no browser takes it.
    cssMinify: false,
    // The content policy takes pictures from data addresses, but no fonts.
    assetsInlineLimit: file => (file.endsWith('.woff2') ? false : undefined),
  },
})
