import { observable } from "#platform/state/observable.ts";

/** Another of the owner's devices does what he writes here: this one needs no model for it. */
export const answersElsewhere = observable<boolean>(false);
