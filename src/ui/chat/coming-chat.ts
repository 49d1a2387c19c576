import type { LaterPart } from "#platform/later-part.ts";

let coming: Promise<unknown> | null = null;

/** Opens another chat; in the first moments as soon as that can be done. */
export function openChatWith<Part>(part: LaterPart<Part>, open: (part: Part) => void): void {
  if (part.now !== undefined) return open(part.now);
  const opened = Promise.allSettled([coming, part.use(open)]).then(() => {
    if (coming === opened) coming = null;
  });
  coming = opened;
}

/** What the owner writes meanwhile is for that chat. Null where none is on its way. */
export function comingChat(): Promise<unknown> | null {
  return coming;
}
