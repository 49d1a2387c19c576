/** As the owner's country writes them. */
export const clock = new Intl.DateTimeFormat(undefined, { timeStyle: "short" });
export const dayAndClock = new Intl.DateTimeFormat(undefined, { dateStyle: "medium", timeStyle: "short" });
