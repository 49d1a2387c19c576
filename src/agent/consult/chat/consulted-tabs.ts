/** Tabs in which a question waits for its answer. Nobody unloads them, or asks there as well. */
export const consultedTabs = new Set<string>();
