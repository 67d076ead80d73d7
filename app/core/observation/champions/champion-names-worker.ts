import { parentPort, workerData } from 'node:worker_threads'
import { decodeNewest } from './static-data-files.ts'

parentPort?.postMessage(decodeNewest(workerData))
