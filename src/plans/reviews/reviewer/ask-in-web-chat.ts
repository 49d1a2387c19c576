/*
 * Hands a follow-up question to the platform's web chat, unless the settings allow local models
 * only; then it resolves to a failure and the platform isn't called.
 */
import type { WebAiFollowUpRequest } from "#agent/consult/consult-types.ts";
import { webAiFollowUp } from "#platform/ports.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";

/** The answer streams into a review. Ends when it is there. */
export async function askInWebChat(settings: AppSettings, request: WebAiFollowUpRequest): ReturnType<typeof webAiFollowUp.call> {
  if (isLocalOnly(settings)) return { ok: false, error: "The settings allow local models only, and an AI chat runs in the cloud." };
  return webAiFollowUp.call(request);
}
