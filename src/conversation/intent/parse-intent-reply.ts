/*
 * Turns a model's free-form answer into a classification, without taking its word for everything.
 * The schema forgives all fields but the kind. The kind is then weighed against the owner's own
 * prompt and may be lowered to a lookup, and the flags are made to fit the kind that remains.
 */
import { z } from "zod";
import { jsonInReply } from "#common/text/json-in-reply.ts";
import { writtenFlag } from "#common/written-flag.ts";
import { goalLine, wantsBridgeReply, wantsNoChange } from "./intent-cues.ts";
import { isReconRequest } from "./recon-request.ts";
import {
  makeClassification, taskIntentKindSchema, type IntentClassifierInput, type TaskIntentClassification,
} from "./task-intent.ts";

/**
 * Has to stay at or below 0.75, the value a missing confidence gets, or such replies could no
 * longer pass the bar.
 */
const leastReconConfidence = 0.72;
const flag = writtenFlag.catch(false);
/**
 * `kind` has no fallback: an unknown one fails the whole reply. A confidence of 5 becomes 1, and
 * -1 becomes 0.
 */
const replySchema = z.object({
  kind: z.string().trim().toLowerCase().pipe(taskIntentKindSchema),
  // Models that have no opinion leave it out or write 0.
  confidence: z.coerce.number().catch(0).transform((value) => Math.min(1, Math.max(0, value || 0.75))),
  isReadOnly: flag,
  wantsReverseEngineeringOrVesk: flag,
  wantsSoftwareBuildPlan: flag,
  normalizedGoal: z.string().catch(""),
});

/** Reads a model's answer to `intentClassifierPrompt`; null when it is unusable. */
export function parseIntentClassification(reply: string, input: IntentClassifierInput): TaskIntentClassification | null {
  const { data } = replySchema.safeParse(jsonInReply(reply));
  if (!data) return null;
  const isReadOnlyAsked = wantsNoChange(input);
  const wantsRecon = data.wantsReverseEngineeringOrVesk || data.wantsSoftwareBuildPlan;

  let { kind } = data;
  // Recon at 0.6 becomes a lookup even with a flag set, unless the prompt itself reads as a recon
  // request.
  if (kind === "xray_architecture_recon" && !(data.confidence >= leastReconConfidence && wantsRecon) && !isReconRequest(input.userPrompt)) {
    kind = "web_read_only_lookup";
  }
  // Must come before `changesNothing` is worked out, so that the lowered kind is marked read-only.
  if (kind === "web_account_admin_action" && isReadOnlyAsked) kind = "web_read_only_lookup";
  const isRecon = kind === "xray_architecture_recon";
  const changesNothing = kind === "web_read_only_lookup" || kind === "casual_chat";
  return makeClassification({
    kind,
    confidence: data.confidence,
    isReadOnly: isReadOnlyAsked || changesNothing || (data.isReadOnly && kind !== "web_account_admin_action"),
    wantsReverseEngineeringOrVesk: isRecon && data.wantsReverseEngineeringOrVesk,
    wantsSoftwareBuildPlan: isRecon && data.wantsSoftwareBuildPlan,
    shouldReplyOverBridge: wantsBridgeReply(input),
    normalizedGoal: goalLine(data.normalizedGoal || input.userPrompt),
    source: "semantic_llm",
  });
}
