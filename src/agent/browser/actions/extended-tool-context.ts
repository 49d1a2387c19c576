import type { StateMethods } from "../core/contract.ts";

/** What tools beyond the browser may use of the agent. Getters, because a tool may run for minutes. */
export interface ExtendedToolContext {
  getCurrentUrl(): string;
  getCurrentTitle(): string;
  logActivity: StateMethods["logActivity"];
  /** Ends with the step: a tool tests it before everything it changes. */
  signal: AbortSignal;
}
