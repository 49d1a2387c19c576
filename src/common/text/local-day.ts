/** "2026-12-29", by the owner's own calendar: in Greenwich it may be tomorrow already. */
export function localDay(time: Date | number = Date.now()): string {
  return localMinute(time).slice(0, 10);
}

/** "2026-12-29 18:05", by the owner's clock. */
export function localMinute(time: Date | number): string {
  // As the Swedes write it.
  return new Date(time).toLocaleString("sv").slice(0, 16);
}
