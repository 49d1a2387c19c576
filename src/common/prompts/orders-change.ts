import { ordersIn } from "../guards/owner/owners-speech.ts";

/** At the beginning of a clause: what changes something with others. "Post office", "add up the hours" and "send it to me" order nothing of that kind. */
const change = new RegExp(
  "(?:^|[,;:]\\s*|(?<!\\p{L})(?:and|then|please|you) )(?:add(?! up)|approve|assign|book|buy|cancel|copy|create|delete|forward|invite|move|order|pay|post|print|publish|refund|reject|"
    + "remove|rename|renew|reply|reschedule|send(?! (?:(?:it|that|them|this) to )?(?:me|us)(?!\\w))|set|submit|subscribe|(?:switch|turn) (?:off|on)|unsubscribe|upload)"
    + "(?!\\w| (?:of|office)(?!\\w))",
  "iu",
);

export function ordersChange(text: string): boolean {
  return ordersIn(text).some((order) => change.test(order.trim()));
}
