// @ts-nocheck: simpler functions take the place of Node's.
// Loaded before a program, and in each of its threads: makes writes fail, as on a full disk, once
// the bytes in FULL_DISK_AFTER are written.
const fs = require('node:fs')
const { syncBuiltinESMExports } = require('node:module')

let space = Number(process.env.FULL_DISK_AFTER)
const take = size => {
  space -= size
  if (space < 0) throw Object.assign(new Error('ENOSPC: no space left'), { code: 'ENOSPC' })
}

const { writeSync, writeFileSync } = fs
fs.writeSync = (file, bytes, ...rest) => {
  take(bytes.length)
  return writeSync(file, bytes, ...rest)
}
fs.writeFileSync = (path, content, ...rest) => {
  // A real disk keeps the part that still fitted.
  const bytes = Buffer.from(content)
  try {
    take(bytes.length)
  } catch (error) {
    writeFileSync(path, bytes.subarray(0, bytes.length / 2), ...rest)
    throw error
  }
  return writeFileSync(path, bytes, ...rest)
}
fs.promises.writeFile = async (...args) => fs.writeFileSync(...args)

const { open } = fs.promises
fs.promises.open = async (...args) => {
  const handle = await open(...args)
  const { write } = handle
  handle.write = async (bytes, from, size, at) => {
    take(size)
    return write.call(handle, bytes, from, size, at)
  }
  return handle
}
syncBuiltinESMExports()
