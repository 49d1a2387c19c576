// Counts on from a random start: no id repeats in this window, and windows hardly ever meet.
let count = Math.floor(Math.random() * 36 ** 8);

/** "prefix_<ms>_<base-36 characters>". Not a secret: what follows can be guessed. */
export function createId(prefix: string, randomLength = 5): string {
  count += 1;
  const suffix = (count % 36 ** randomLength).toString(36).padStart(randomLength, "0");
  return `${prefix}_${Date.now()}_${suffix}`;
}

/** An id made of a name, which others may be like: "Касса" and "Склад" have no letter that an id can hold. */
export function freeId(wanted: string, isTaken: (id: string) => boolean): string {
  let id = wanted;
  for (let count = 2; isTaken(id); count += 1) id = `${wanted}_${count}`;
  return id;
}
