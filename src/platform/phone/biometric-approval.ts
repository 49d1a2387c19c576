import { createId } from "#common/ids.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { askPhone } from "./ask-phone.ts";
import { getPhoneBridge } from "./phone-bridge.ts";

export interface BiometricApprovalResult {
  approved: boolean;
  /** "owner_fallback": there is no phone to ask, so the owner's own click counts. */
  method: "owner_fallback" | "android_biometric" | "denied";
  /** Why it was denied. */
  error?: string;
}

/** Has the phone ask for the owner's finger or face. Never rejects. */
export async function requestBiometricApproval(title: string, detail: string, timeoutMs = 30_000): Promise<BiometricApprovalResult> {
  const phone = getPhoneBridge();
  if (!phone?.promptBiometricApproval) return { approved: true, method: "owner_fallback" };
  const requestId = createId("bio", 6);
  try {
    const answer = await askPhone<{ requestId?: unknown; approved?: unknown; error?: unknown }>({
      ask: () => phone.promptBiometricApproval?.(requestId, title, detail),
      answerEvent: "vyra-biometric-result",
      isAnswer: (result) => result.requestId === requestId,
      timeoutMs,
    });
    if (answer?.approved === true) return { approved: true, method: "android_biometric" };
    return denied(answer ? String(answer.error || "biometric_cancelled") : "biometric_timeout");
  } catch (error) {
    return denied(reasonOf(error, "biometric_bridge_error"));
  }
}

function denied(error: string): BiometricApprovalResult {
  return { approved: false, method: "denied", error };
}
