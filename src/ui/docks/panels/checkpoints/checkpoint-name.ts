import { BrandConfig } from "#settings/brand-config.ts";

/** What those are called that were saved without a name. */
const unnamed = new Map([
  ["studio-checkpoint", "Saved without a name"],
  ["slash-checkpoint", "Saved from the chat"],
  ["agent-checkpoint", `Saved by ${BrandConfig.assistantName}`],
]);

export function checkpointName(label: string): string {
  return unnamed.get(label) ?? label;
}
