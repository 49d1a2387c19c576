import { observable } from "#platform/state/observable.ts";

/** A message that the owner has looked for. Its chat opens there, and not at its end. */
export const messageToShow = observable<{ sessionId: string; messageId: string } | null>(null);
