/*
 * Writes the question by which a model chooses who gets the user's message, and turns the model's
 * reply into a verdict. The system prompt asks for a JSON object with three fields, and the schema
 * reads the same three, so the target names have to be changed in both. A reply that doesn't fit
 * the schema, or is less sure than the floor, becomes "ask_user". Asking the model is left to the
 * caller, who passes the raw reply on with the message and the model's label.
 */
import { z } from "zod";
import { firstCharacters } from "#common/text/first-characters.ts";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { IntentRouteVerdict, RouterQuestion, UnifiedRouteRequest } from "./route-request.ts";

/**
 * Exactly 0.6 still passes. The 0.5 that the schema puts in for an unreadable confidence lies
 * below it, so such a reply leads to a question to the owner.
 */
const confidenceFloor = 0.6;

export function buildIntentRouterPrompt(request: UnifiedRouteRequest): RouterQuestion {
  const { text, platformName: platform = "Zerudoravoz", workspaceName, pendingDecisionCardTitle, recentTurns = [] } = request;
  // The last three turns, each on one line and cut to 220 characters, so that long replies don't
  // crowd out the latest message. An empty label falls back to the platform too, hence `||`.
  const turns = recentTurns.slice(-3).map(({ role, content, senderLabel }) => {
    const speaker = role === "user" ? "User" : senderLabel || platform;
    return `- ${speaker}: ${firstCharacters(oneLine(content), 220)}`;
  });
  // Parts of the user prompt that have no value are falsy and get filtered out. Without workspace,
  // card and turns, only the platform and the latest message are left, with a blank line between
  // them.
  return {
    systemPrompt: [
      `You are the fast Intent Router inside Vyra Bot Desktop. The user is typing in a unified chat panel while "${platform}" (a coding IDE) is docked.`,
      "Decide who should handle the user's latest message:",
      '- "vyra_local": Vyra Bot itself should handle it. Vyra Bot owns the desktop app, launching or controlling browsers (Real Chrome or the built-in browser), visiting websites, app settings, voice/avatar controls, PC hardware/RAM/lag diagnostics, general everyday questions (time, weather, facts, personal tasks), and casual conversation unrelated to editing code or the IDE\'s project.',
      `- "docked_ide": ${platform} ONLY handles software development inside the coding workspace (code edits, debugging, git, tests, builds, architecture plans, UI mockups, PRs, or directly answering ${platform}'s latest question or approval card).`,
      `- "ask_user": Choose this whenever the intent is genuinely ambiguous, could reasonably belong to either Vyra Bot or ${platform}, or asks both to do different things in one message.`,
      `IMPORTANT: ${platform} cannot open desktop browsers or change Vyra Bot app settings — browser and desktop control requests belong to "vyra_local".`,
      'Respond ONLY with valid JSON: {"target":"vyra_local"|"docked_ide"|"ask_user","confidence":0.0-1.0,"reason":"short reason"}',
    ].join("\n"),
    userPrompt: [
      `Docked IDE: ${platform}`,
      workspaceName && `Active Workspace: ${workspaceName}`,
      pendingDecisionCardTitle && `Open IDE Decision/Approval Card: "${pendingDecisionCardTitle}"`,
      turns.length > 0 && ["Recent Conversation Context:", ...turns].join("\n"),
      `Latest User Message:\n"""\n${firstCharacters(text.trim(), 800)}\n"""`,
    ].filter(Boolean).join("\n\n"),
  };
}

/**
 * Only a wrong target makes the whole reply fail; the other two fields have something to fall back
 * on. " Docked_IDE " is read as "docked_ide", a confidence of "0.9" as 0.9, "high" as 0.5, and 90
 * is brought down to 1.
 */
const answerSchema = z.object({
  target: z.string().trim().toLowerCase().pipe(z.enum(["vyra_local", "docked_ide", "ask_user"])),
  confidence: z.coerce.number().catch(0.5).transform((value) => Math.min(1, Math.max(0, value))),
  reason: z.string().trim().catch(""),
});

/** An answer that is no answer leaves the choice to the owner. */
export function parseRouterVerdict(raw: string, text: string, modelLabel: string): IntentRouteVerdict {
  const cleanedText = text.trim();
  const { data } = answerSchema.safeParse(jsonInReply(raw));
  if (!data) {
    const reason = "Reasoning router uncertain — asking user to choose target.";
    return { target: "ask_user", cleanedText, reason, confidence: 0, usedReasoningModel: modelLabel };
  }
  // From here on the target is one of the three names, and the confidence lies between 0 and 1.
  const { target, confidence } = data;
  const reason = firstCharacters(data.reason, 140) || "Classified by semantic reasoning.";
  const verdict = { target, cleanedText, reason, confidence, usedReasoningModel: modelLabel };
  if (target === "ask_user" || confidence >= confidenceFloor) return verdict;
  // A "docked_ide" with 0.55 becomes "ask_user" with "Low confidence (55%)" before the reason. The
  // confidence itself stays 0.55.
  return { ...verdict, target: "ask_user", reason: `Low confidence (${Math.round(confidence * 100)}%) — ${reason}` };
}
