import { createId } from "#common/ids.ts";

/** Two windows may write to one chat in the same millisecond. */
const windowMark = createId("", 4).slice(-4);
let lastTime = 0;

/**
 * "msg_<epoch ms>_<window>_<suffix>"; the suffix tells the kind of message. No id comes twice, for
 * messages are stored under them.
 */
export function newMessageId(suffix: string): string {
  lastTime = Math.max(Date.now(), lastTime + 1);
  return `msg_${lastTime}_${windowMark}_${suffix}`;
}
