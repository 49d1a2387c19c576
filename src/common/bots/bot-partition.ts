import { slugOf } from "../text/slug-of.ts";

/** Begins the partition that the tabs of a bot's own window share. */
export const botPartitionPrefix = "persist:bot_";

export function partitionOfBot(id: string): string {
  return botPartitionPrefix + slugOf(id).slice(0, 80);
}
