// A thread that deflates what it is sent. Plain Node: it is started from its text.
const { parentPort } = require('node:worker_threads')
const { deflateSync } = require('node:zlib')

parentPort.on('message', payload => {
  parentPort.postMessage(deflateSync(payload, { level: 9 }))
})
