import { checksumOf } from "#common/text/checksum.ts";
import { isolatedPrefix, localPartition } from "./partition-names.ts";

/** Bounded and begun only at the start of a word, so that no text takes long. */
const emailPattern = /(?<![\p{sc=Latin}\p{Nd}_])[\p{sc=Latin}\p{Nd}_][\p{sc=Latin}\p{Nd}._%+-]{0,63}@[\p{sc=Latin}\p{Nd}.-]{1,250}\.\p{sc=Latin}{2,}/gu;

/** The host takes no longer name of a partition. */
const longestToken = 90;

export interface EmailInText {
  email: string;
  start: number;
  end: number;
}

export function* findEmails(text: string): Generator<EmailInText> {
  for (const { 0: found, index } of text.matchAll(emailPattern)) {
    yield { email: found.toLowerCase(), start: index, end: index + found.length };
  }
}

/** The e-mail addresses that a page's signs of who is signed in hold, each once. */
export function extractSignalEmails(signals: readonly string[]): string[] {
  return [...new Set(signals.flatMap((signal) => Array.from(findEmails(signal), ({ email }) => email)))];
}

/** The form in which accounts are compared; "" for what holds no e-mail address. */
export function normalizeAccountEmail(value = ""): string {
  const [first] = findEmails(value);
  return first?.email ?? "";
}

/** The cookie partition that no other account may use. */
export function isolatedPartitionForAccount(email: string): string {
  const token = normalizeAccountEmail(email)
    .replace(/[^a-z0-9.@]/gu, (letter) => `-${letter.codePointAt(0)?.toString(16)}-`)
    .replace("@", "__")
    .replaceAll(".", "_");
  return isolatedPrefix + (token.length <= longestToken ? token : token.slice(0, longestToken - 7) + checksumOf(token));
}

/** Whether the partition may carry the account's sign-in. */
export function isPartitionOwnedByAccount(email: string, partition: string): boolean {
  if (partition.startsWith(isolatedPrefix)) return partition === isolatedPartitionForAccount(email);
  return partition !== localPartition;
}

/** A few letters for a tab: "ana@gmail". */
export function accountProfileLabel(email: string | undefined, partition = ""): string {
  const account = normalizeAccountEmail(email);
  if (!account) return "";
  const short = account.replace(/(@[^.]+).*/, "$1");
  return partition.startsWith(isolatedPrefix) ? `${short} (isolated)` : short;
}
