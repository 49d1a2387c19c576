/** "1 step", "3 steps". */
export function counted(number: number, noun: string): string {
  // Only exactly 1 goes without the "s": 0 gives "0 steps".
  return `${number} ${noun}${number === 1 ? "" : "s"}`;
}
