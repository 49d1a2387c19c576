import { observable } from "#platform/state/observable.ts";

/** After a silence, what is said in the room is for the studio only where it is called. */
export const waitsForName = observable<boolean>(false);
