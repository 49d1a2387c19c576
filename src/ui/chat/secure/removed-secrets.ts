import { observable } from "#platform/state/observable.ts";

/** How many secrets were taken out of the text field. After each it is a new one: the browser's undo would bring them back. */
export const removedSecrets = observable<number>(0);
