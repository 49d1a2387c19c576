import { observable } from "#platform/state/observable.ts";

export type ComposerRouteTarget = "zerudoravoz_mcp" | "coder" | "design_ui" | "qa_bot";

/** Whom the owner's messages go to; null lets the studio decide. */
export const composerRouteTarget = observable<ComposerRouteTarget | null>(null);

/** In front of the message, for the model. */
export const routePrefixes: Readonly<Record<ComposerRouteTarget, string>> = {
  zerudoravoz_mcp: "[ROUTE TO ZERUDORAVOZ MCP BRIDGE] ",
  coder: "[TARGET: VYRA-CODER] ",
  design_ui: "[TARGET: DESIGN UI SPECIALIST] ",
  qa_bot: "[TARGET: DIRECTOR QA BOT] ",
};

/** Those that the owner can choose. */
export const routeTargets: readonly { target: ComposerRouteTarget | null; label: string }[] = [
  { target: null, label: "Whoever fits best" },
  { target: "coder", label: "Coder" },
  { target: "design_ui", label: "Designer" },
  { target: "qa_bot", label: "Tester" },
];
