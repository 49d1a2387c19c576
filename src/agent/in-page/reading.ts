let reading = 0;
let isReading = false;

/** Nothing moves meanwhile: what was found out about the page holds until the end. */
export function whileReading<Value>(read: () => Value): Value {
  if (isReading) return read();
  [reading, isReading] = [reading + 1, true];
  try {
    return read();
  } finally {
    isReading = false;
  }
}

/** Something that is kept for the length of a reading, and made anew each time outside of one. */
export function perReading<Value>(make: () => Value): () => Value {
  let [kept, keptFor]: [Value | undefined, number] = [undefined, 0];
  return () => {
    if (!isReading) return make();
    if (keptFor !== reading) [kept, keptFor] = [make(), reading];
    return kept as Value;
  };
}
