import { botPartitionPrefix } from "#common/bots/bot-partition.ts";

/** Pages on this machine, and the program's own. Nobody is ever signed in there. */
export const localPartition = "persist:director_local";
/** Begins the partition that a company's tabs share. */
export const companyPrefix = "persist:company_";
/** Begins the partition of a single account. */
export const isolatedPrefix = "persist:acct_";
/** Whether it is open to any account, and the first one to sign in has it. */
export function isSharedPartition(partition: string): boolean {
  return partition.startsWith(companyPrefix) || partition.startsWith(botPartitionPrefix);
}
