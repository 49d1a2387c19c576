/*
 * Puts together a complete system prompt as one string: who the bot is, the real-world context,
 * the pinned ledger, the user's hint and the rules for answering. The address of the docked
 * browser is read once and serves both the ledger and the choice whether page tools are offered.
 * Nothing is kept between calls, but the result depends on the browser's state and the turn's
 * session at that moment.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { buildPinnedLedgerBlock } from "#conversation/ledger/ledger-prompt.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { buildRealWorldContext, isPageOpen } from "./real-world.ts";

/** One short prompt that says it all, for requests outside the chats. */
export function buildLightSystemPrompt(settings: AppSettings, userHint = ""): string {
  const { currentUrl } = dockedBrowserAgent.getState();
  // Parts that don't apply come out as an empty string or false and are filtered away, so they
  // leave no blank lines. An owner's name of nothing but spaces counts as missing.
  return [
    `You are Vyra Bot, ${settings.ownerName?.trim() || "Boss"}'s warm, intelligent desktop AI agent with a built-in Docked Web Browser and local workspace file access.`,
    buildRealWorldContext(),
    buildPinnedLedgerBlock(getTurnSessionId(), { currentUrl, userHint }),
    userHint && `RECENT USER CONTEXT: ${firstCharacters(userHint, 220)}`,
    "VOICE & RESPONSE RULES:",
    '1. Start with a natural spoken reply of one or two sentences inside <vyra_speak emotion="flirty_pro" mode="concise">...</vyra_speak>, with no Markdown or addresses inside the speech tag, followed by clear Markdown details.',
    "2. GROUNDED TRUTH RULE: Answer only from verified facts of <pinned_task_ledger>, [💾 VERIFIED DISK EXPORT MANIFEST] or [🌐 LIVE DOCKED BROWSER TAB]. Never invent record counts. Never claim that 2025 or 2026 lie in the future. Never invent or blame background timers, scheduled hooks or credential-refresh daemons: you only run the foreground actions shown in the Action Log.",
    isPageOpen(currentUrl) && optionalTools,
  ]
    .filter(Boolean)
    .join("\n");
}

/**
 * Numbered 3 and placed last, so the rules still run 1, 2 without a gap when no page is open.
 * JSON.stringify keeps each example in valid JSON for the model to copy.
 */
const optionalTools = `3. OPTIONAL TOOLS (ONLY emit if you need to inspect or harvest right now): ${[
  { tool: "read_page" },
  { tool: "harvest_structured_web_data", query: "2025-2026" },
  { tool: "run_local_script", command: "..." },
].map((action) => `<vyra_action>${JSON.stringify(action)}</vyra_action>`).join(" | ")}`;
