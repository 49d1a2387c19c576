/** How long a model may think before it answers. */
export const thinkingLevels = ["low", "medium", "high"] as const;
export type ThinkingLevel = (typeof thinkingLevels)[number];
