import { observable } from "#platform/state/observable.ts";

/** Why what is said can't be saved at the moment; null while all is well. */
export const savingTrouble = observable<string | null>(null);
