const fewestChanges = 4;

/**
 * A value without what differs each time though it means the same: numbers, and names made by chance, such as "1cfd46306ff96f60". Words stay, so
 * "delete-7" and "show-7" are never alike.
 */
export function withoutChance(value: string): string {
  const changes = value.match(/\d(?=[a-z])|[a-z](?=\d)/gi)?.length ?? 0;
  return changes >= fewestChanges && /^[\w-]{10,}$/.test(value) ? "…" : value.replace(/\d+(?:[.,]\d+)*/g, "0");
}
