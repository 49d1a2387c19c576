export interface PlannedScreen {
  title: string;
  route: string;
  /** Names of what stands on it. */
  blocks: readonly string[];
  nextRoute?: string;
}

/** Screens that aren't built yet, as a text to plan with. */
export function buildScreenFlowSpec(title: string, screens: readonly PlannedScreen[]): string {
  return [
    `# ${title || "Visual Wireframe Blueprint"} — Screen Flow Spec`,
    "",
    `## Planned Screens (${screens.length})`,
    "",
    ...screens.flatMap(({ title: name, route, blocks, nextRoute }) => [
      `### ${name} (\`${route}\`)`,
      "- Status: 🔴 PLANNING",
      `- UI Blocks: ${blocks.join(", ") || "Hero, Primary CTA"}`,
      ...(nextRoute ? [`- Flows To: \`${nextRoute}\``] : []),
      "",
    ]),
  ].join("\n");
}
