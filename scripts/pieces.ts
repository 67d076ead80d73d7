import { createServer } from 'vite'

const server = await createServer({ server: { open: '/pieces/sheet/index.html' } })
await server.listen()
server.printUrls()
