/**
 * The browser's databases, for what must outlive a program that is killed: a transaction of strict
 * durability is on the disk once it is done. Local storage gets there up to five seconds later.
 */

/** Opened at the first call, and again after the browser has closed it. */
export function databaseOpener(name: string, stores: readonly string[]) {
  let opened: Promise<IDBDatabase> | undefined
  return () => {
    opened ??= new Promise<IDBDatabase>((resolve, reject) => {
      const request = indexedDB.open(name, 1)
      request.onupgradeneeded = () => {
        for (const store of stores) request.result.createObjectStore(store)
      }
      request.onsuccess = () => {
        request.result.onclose = () => (opened = undefined)
        resolve(request.result)
      }
      request.onerror = () => reject(request.error)
    }).catch(error => {
      opened = undefined
      throw error
    })
    return opened
  }
}

export const resultOf = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

export const ended = (transaction: IDBTransaction) =>
  new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve()
    transaction.onabort = () => reject(transaction.error)
  })
