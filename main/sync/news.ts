// Open pages ask every few seconds whether anything has arrived from other workstations, and then read their data again.

let receivedCount = 0;
let announcedCount = 0;

export function countReceivedEvent(): void {
  receivedCount += 1;
}

/** Call it once the journal is applied as far as possible, so that pages don't read again for each of its events. */
export function announceReceivedEvents(): void {
  announcedCount = receivedCount;
}

/** Grows whenever something has arrived. It counts from the start of the service. */
export const getNewsRevision = (): number => announcedCount;
