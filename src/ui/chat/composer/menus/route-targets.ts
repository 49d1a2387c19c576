/*
 * Pairs the targets that a menu can offer with their labels; null stands for no fixed recipient.
 */
import type { ComposerRouteTarget } from "../sending/route-target.ts";

export const routeTargets: readonly { target: ComposerRouteTarget | null; label: string }[] = [
  { target: null, label: "Whoever fits best" },
  { target: "coder", label: "Coder" },
  { target: "design_ui", label: "Designer" },
  { target: "qa_bot", label: "Tester" },
];
