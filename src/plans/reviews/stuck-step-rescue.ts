/*
 * Builds a short prompt that asks another model for the next browser step, reads that model's
 * reply, and stores a step that helped as a playbook. The chat, the page and the turn's context go
 * in as one scrubbed text, with a picture if wanted. Out of the reply come an action to run now
 * and a recipe for finding the element again; the recipe is what the caller later hands over for
 * saving. Nothing here calls the model or runs the action, and no state is kept between calls.
 * Reading and saving share one rule for which steps can be found again.
 */
import { z } from "zod";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { middleCut } from "#common/text/middle-cut.ts";
import { oneLine } from "#common/text/one-line.ts";
import { stripThinkBlocks } from "#common/text/tagged-blocks.ts";
import { buildPinnedLedgerBlock } from "#conversation/ledger/ledger-prompt.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { findLastGenuineUserGoal } from "#conversation/session/turn-goal.ts";
import { publishVerifiedPlaybook } from "#knowledge/hive/hive-publish.ts";
import { formatLearnedRoutesBlock, rankLearnedPlaybooksForPrompt } from "#knowledge/playbooks/learned-routes.ts";
import { normalizeSitePlaybook } from "#knowledge/playbooks/playbook-normalizer.ts";
import { isNoiseStep } from "#knowledge/playbooks/playbook-steps.ts";
import type { SitePlaybook } from "#knowledge/playbooks/playbook-types.ts";
import { parseSiteUrl } from "#knowledge/sites/site-address.ts";

interface InlineImage {
  inlineData: { mimeType: string; data: string };
}

interface LeanRescuePrompt {
  contents: [{ role: "user"; parts: [{ text: string }, InlineImage?] }];
  /**
   * The same string as the first part; a picture is not counted in it.
   */
  estimatedText: string;
}

const rescueActions = ["click", "type", "select", "scroll", "wait"] as const;

/** How to find the same thing again, whatever number it has then. */
interface RescueMacroStep {
  action: (typeof rescueActions)[number];
  ariaRole: string;
  ariaName: string;
  exactText: string;
  cssSelector: string;
  description: string;
}

/**
 * The tag and its JSON come together or not at all. The recipe is independent of them, so either
 * can be there without the other.
 */
interface RescueOutput {
  vyraActionTag?: string;
  vyraActionJson?: string;
  macroStep?: RescueMacroStep;
}

const mostActionLines = 3;
/**
 * All in characters. A picture is measured as base64, so 6 Mi characters are about 4.5 MiB of
 * image.
 */
const longest = { action: 180, goal: 500, context: 1800, picture: 6 * 1024 * 1024, summary: 180 };
const routesHeading = "LEARNED SITE ROUTES";
/**
 * With the `m` flag, `^` fits at any line, so a warning below other text is found as well, and
 * only that one line is taken.
 */
const fromStudio = /^(?:⚠️|❌).*/m;
/**
 * `matchAll` throws without the `g` flag. It works on a copy of the expression, so this shared one
 * keeps no position between calls.
 */
const actionTag = /<vyra_action>([^]*?)<\/vyra_action>/gi;

/** What another model has to know to name the next step: little, so that it answers soon. */
export function buildLeanRescuePrompt({
  sessionId, messages, dynamicTurnContext, maxSnapshotChars = 9200, includeVisualFallbackScreenshot = false,
}: {
  sessionId?: string;
  messages: readonly ChatMessage[];
  dynamicTurnContext: string;
  maxSnapshotChars?: number;
  includeVisualFallbackScreenshot?: boolean;
}): LeanRescuePrompt {
  // The newest user message may be the observation of a step rather than words of the owner; it is
  // taken as the page. The goal is looked up separately.
  const latest = messages.findLast(({ role }) => role === "user");
  // Of 9200 characters, about 7540 stay from the start and 1380 from the end, which leaves room
  // for the note between them.
  const snapshot = middleCut(latest?.content ?? "", {
    head: Math.floor(maxSnapshotChars * 0.82),
    tail: Math.floor(maxSnapshotChars * 0.15),
    limit: maxSnapshotChars,
    note: () => "\n...[ARIA middle trimmed for lean budget]...\n",
  });
  const context = firstCharacters(dynamicTurnContext, longest.context);
  const goal = findLastGenuineUserGoal(messages);
  // The page's own address goes before the one in the context. With neither it is empty, and the
  // routes are ranked without an address.
  const currentUrl = /CURRENT URL: *(https?:\/\/\S+)/.exec(snapshot)?.[1]
    ?? /(?:LIVE BROWSER STATE\]: URL=|CURRENT SCREEN URL:) *(https?:\/\/[^\s)]+)/.exec(context)?.[1] ?? "";
  // Both texts are already cut here, so a heading that was cut away doesn't count and the routes
  // are added after all.
  const knowsRoutes = context.includes(routesHeading) || snapshot.includes(routesHeading);
  const routes = knowsRoutes ? [] : rankLearnedPlaybooksForPrompt({ userPrompt: goal, currentUrl, limit: 4 });
  const actions = recentActions(messages);
  const blocks = [
    buildPinnedLedgerBlock(sessionId || "default_session"),
    goal && `[ACTIVE USER GOAL]: ${firstCharacters(goal, longest.goal)}`,
    formatLearnedRoutesBlock(routes, currentUrl),
    actions.length > 0 && `[RECENT EXECUTED BROWSER ACTIONS (oldest -> newest)]:\n${actions.map((line, index) => `${index + 1}. ${line}`).join("\n")}`,
    snapshot && `[CURRENT PAGE ARIA SNAPSHOT]:\n${snapshot}`,
    context,
  ];
  // Scrubbed after joining, so that every block goes through it, and the estimate is made of
  // exactly the text that is sent.
  const text = scrubSensitiveText(blocks.filter(Boolean).join("\n\n")).scrubbedText;
  const picture = includeVisualFallbackScreenshot ? pictureOf(latest) : undefined;
  return { contents: [{ role: "user", parts: picture ? [{ text }, picture] : [{ text }] }], estimatedText: text };
}

/** One line for each of the newest messages with actions, the oldest of them first, and what the studio said against it. */
function recentActions(messages: readonly ChatMessage[]): string[] {
  // The slice comes after messages without actions have dropped out, so it counts lines and not
  // messages.
  return messages
    .flatMap(({ role, content }, index) => {
      if (role !== "assistant") return [];
      const actions = Array.from(stripThinkBlocks(content).matchAll(actionTag), ([, json = ""]) => firstCharacters(oneLine(json), longest.action));
      // The answer to a step is expected in the very next message. After the last message there is
      // none, and the line stays without a fault.
      const [fault = ""] = fromStudio.exec(messages[index + 1]?.content ?? "") ?? [];
      return actions.length > 0 ? [actions.join(" -> ") + (fault && ` => ${firstCharacters(fault, longest.action)}`)] : [];
    })
    .slice(-mostActionLines);
}

function pictureOf(message: ChatMessage | undefined): InlineImage | undefined {
  for (const { kind, dataUrl = "" } of message?.attachments ?? []) {
    const [head = "", data = ""] = dataUrl.split(",", 2);
    // An unsuitable attachment is passed over, not the whole list: after one with empty data, the
    // next picture can still be used.
    if (kind !== "image" || !head.startsWith("data:") || !data || data.length >= longest.picture) continue;
    // "data:image/png;base64" gives "image/png".
    return { inlineData: { mimeType: head.slice("data:".length).split(";")[0] || "image/webp", data } };
  }
  return undefined;
}

/**
 * `catch` stands before `transform`, so a missing or wrong value such as 7 becomes an empty string
 * and doesn't fail the whole recipe.
 */
const shortText = (length: number) => z.string().catch("").transform((text) => firstCharacters(text, length));
const recipeSchema = z.object({
  action: z.string().catch("").transform((action) => rescueActions.find((known) => known === action.toLowerCase()) ?? "click"),
  ariaRole: shortText(64),
  ariaName: shortText(120),
  exactText: shortText(120),
  cssSelector: shortText(180),
  description: shortText(180).transform((text) => text || "Surgical DOM Rescue Step"),
});

export function parseRescueOutput(reply: string): RescueOutput {
  // Models try out steps while they think.
  const answer = stripThinkBlocks(reply);
  // Only the first action outside the think blocks counts. An empty one gives neither tag nor
  // JSON.
  const vyraActionJson = answer.matchAll(actionTag).next().value?.[1]?.trim();
  const recipe = /<selector_recipe>([^]*?)<\/selector_recipe>/i.exec(answer)?.[1] ?? "";
  // `data` is undefined when no object could be read, so a broken recipe never costs the caller
  // the action.
  const macroStep = recipeSchema.safeParse(jsonInReply(recipe)).data;
  return {
    ...(vyraActionJson && { vyraActionTag: `<vyra_action>${vyraActionJson}</vyra_action>`, vyraActionJson }),
    ...(macroStep && canBeFound(macroStep) && { macroStep }),
  };
}

/**
 * A role alone is not enough: "button" fits many elements of a page.
 */
function canBeFound({ ariaName, exactText, cssSelector }: RescueMacroStep): boolean {
  return Boolean(ariaName || exactText || cssSelector);
}

/** Keeps a step that has helped for the next time on this page. */
export async function saveRescuedStepAsPlaybook({ pageUrl, step, goalSummary, confirmationSignal: given }: {
  pageUrl: string;
  step: RescueMacroStep;
  goalSummary: string;
  confirmationSignal: string;
}): Promise<SitePlaybook | null> {
  const { domain, urlPathPattern, routeFamilyPattern, isLocalhostOrigin } = parseSiteUrl(pageUrl);
  // Without a web address, a site or something to look for, there is nothing to find the step by
  // later, so nothing is stored.
  if (!/^https?:/i.test(pageUrl) || !canBeFound(step) || !domain || domain === "unknown") return null;
  // Used for the playbook, its assertion and the proof, so that all three name the same signal.
  const confirmationSignal = given || "url_progressed";
  const playbook = normalizeSitePlaybook({
    domain,
    urlPathPattern,
    routeFamilyPattern,
    localOnly: isLocalhostOrigin,
    intentCategory: "surgical_dom_rescue",
    intentSummary: firstCharacters(goalSummary.trim() || "Rescued browser workflow", longest.summary),
    stepsJson: [step],
    verificationAssertion: { confirmationSignals: [confirmationSignal] },
    confirmationSignal,
  });
  // A number that the element had just then finds nothing later on.
  if (playbook.stepsJson.every(isNoiseStep)) return null;
  const proof = { verifiedAt: new Date().toISOString(), httpStatus: 200, domProgressed: true, confirmationSignal };
  // This keeps it here first, whatever comes of the publishing.
  await publishVerifiedPlaybook(playbook, proof).catch(() => false);
  // Also returned when publishing failed, since the rejection was turned into false.
  return playbook;
}
