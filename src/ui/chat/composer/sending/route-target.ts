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
