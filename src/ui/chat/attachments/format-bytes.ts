/**
 * Writes a size in thousands, with 1 KB as the least.
 */
const units = ["KB", "MB", "GB"];

/** "512 KB", "1.4 GB". */
export function formatBytes(bytes: number): string {
  let amount = Math.max(1, bytes / 1000);
  let unit = 0;
  // From 999.5 on, rounding would give "1000 KB".
  while (amount >= 999.5 && unit < units.length - 1) {
    amount /= 1000;
    unit += 1;
  }
  return `${amount >= 10 ? Math.round(amount) : Number(amount.toFixed(1))} ${units[unit]}`;
}
