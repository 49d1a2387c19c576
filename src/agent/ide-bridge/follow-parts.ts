interface Store {
  subscribe(listener: () => void): () => void;
}

/** Hands over parts of what these stores hold, at once and whenever one is another than before. Null: they aren't known yet. Gives back what ends that. */
export function followParts<Parts extends readonly unknown[]>(
  stores: readonly Store[], partsNow: () => Parts | null, take: (parts: Parts) => void,
): () => void {
  let seen: readonly unknown[] = [];
  const follow = () => {
    const parts = partsNow();
    if (!parts || parts.every((part, index) => part === seen[index])) return;
    seen = parts;
    take(parts);
  };
  const stops = stores.map((store) => store.subscribe(follow));
  follow();
  return () => stops.forEach((stop) => stop());
}
