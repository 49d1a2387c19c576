let lastTime = 0;

/**
 * "msg_<epoch ms>_<suffix>"; the suffix tells the kind of message. No millisecond comes twice, for
 * older messages are stored under their ids.
 */
export function newMessageId(suffix: string): string {
  lastTime = Math.max(Date.now(), lastTime + 1);
  return `msg_${lastTime}_${suffix}`;
}
