/** What a step guard says. The reason is what the model and the activity log receive. */
export type BlockDecision<Extras = unknown> = { blocked: false } | ({ blocked: true; reason: string } & Extras);
