const longestLine = 180;

/** JSON with a line for each record of a list: what belongs together is read together, and no blanks are paid for. */
export function recordsByLine(value: unknown): string {
  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";
  const whole = JSON.stringify(value);
  if (Array.isArray(value)) {
    const holdsRecords = value.some((part) => typeof part === "object" && part !== null);
    return holdsRecords || whole.length > longestLine ? `[\n${value.map(recordsByLine).join(",\n")}\n]` : whole;
  }
  const fields = Object.entries(value).filter(([, part]) => part !== undefined);
  return whole.length > longestLine ? `{\n${fields.map(([name, part]) => `${JSON.stringify(name)}:${recordsByLine(part)}`).join(",\n")}\n}` : whole;
}
