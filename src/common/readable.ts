import { z } from "zod";

/** A list without the items that can't be read; anything else counts as empty. */
export function readableList<Item>(item: z.ZodType<Item>) {
  return z.array(z.unknown()).catch([]).transform((items) =>
    items.flatMap((stored) => {
      const read = item.safeParse(stored);
      return read.success ? [read.data] : [];
    }),
  );
}

/** A field that is left out when it can't be read. */
export function readableField<Value>(value: z.ZodType<Value>) {
  return value.optional().catch(undefined);
}

export const readableText = z.string().catch("");
export const readableNumber = z.number().catch(0);
