/*
 * Sends a decision to the computer, then takes over the chat that may come back, shows the answer
 * and notes the outcome in homeMission.
 */
import { reasonOf } from "#common/text/reason-of.ts";
import { takeChatOfHome } from "#turn/relay/chats-at-home.ts";
import { tellDecision } from "#workbench/mission/phone/ask-home.ts";
import { noteApproved, noteWished } from "#workbench/mission/phone/home-mission.ts";
import type { PhonePlan } from "#workbench/mission/phone/phone-mission.ts";
import { showToast } from "../kit/overlays/show-toast.ts";

/** The owner's yes, or with a wish what is to be different first. Tells whether his word counted. */
export async function decideOnPlan(plan: PhonePlan, wish = ""): Promise<boolean> {
  try {
    const { planId, companyEntityId, version } = plan;
    const key = { planId, companyEntityId, version };
    // A wish turns the message into a “plan-change”; without one, the same key goes out as an
    // approval.
    const { message, chat } = await tellDecision(wish ? { about: "plan-change", plan: key, wish } : { about: "plan", plan: key });
    if (chat) takeChatOfHome(chat);
    showToast(message);
    // Noted after the answer has come, so a failed call leaves the plan waiting.
    if (wish) noteWished(plan);
    else noteApproved(plan);
    return true;
  } catch (error) {
    showToast(reasonOf(error), { tone: "failed" });
    return false;
  }
}
