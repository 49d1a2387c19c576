/** As the owner's country writes them. */
export const clock = new Intl.DateTimeFormat(undefined, { timeStyle: "short" });
export const dayAndClock = new Intl.DateTimeFormat(undefined, { dateStyle: "medium", timeStyle: "short" });

/** Without the day when it is today. */
export function shortMoment(timestamp: number): string {
  return (isToday(timestamp) ? clock : dayAndClock).format(timestamp);
}

export function isToday(timestamp: number): boolean {
  return new Date(timestamp).toDateString() === new Date().toDateString();
}
