import { createId } from "#common/ids.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getPhoneBridge } from "./phone-bridge.ts";

export interface BiometricApprovalResult {
  approved: boolean;
  /** "owner_fallback": there is no phone to ask, so the owner's own click counts. */
  method: "owner_fallback" | "android_biometric" | "denied";
  /** Why it was denied. */
  error?: string;
}

const resultEvent = "vyra-biometric-result";

interface ResultDetail {
  requestId?: unknown;
  approved?: unknown;
  error?: unknown;
}

/** Has the phone ask for the owner's finger or face. Never rejects. */
export async function requestBiometricApproval(title: string, detail: string, timeoutMs = 30_000): Promise<BiometricApprovalResult> {
  const phone = getPhoneBridge();
  if (!phone?.promptBiometricApproval) return { approved: true, method: "owner_fallback" };
  const requestId = createId("bio", 6);
  return new Promise((resolve) => {
    const settle = (result: BiometricApprovalResult) => {
      clearTimeout(timer);
      removeEventListener(resultEvent, hear);
      resolve(result);
    };
    const deny = (error: string) => settle({ approved: false, method: "denied", error });
    const hear = (event: Event) => {
      const answer = (event as CustomEvent<ResultDetail | null>).detail;
      if (answer?.requestId !== requestId) return;
      if (answer.approved === true) settle({ approved: true, method: "android_biometric" });
      else deny(String(answer.error || "biometric_cancelled"));
    };
    const timer = setTimeout(deny, timeoutMs, "biometric_timeout");
    addEventListener(resultEvent, hear);
    try {
      phone.promptBiometricApproval?.(requestId, title, detail);
    } catch (error) {
      deny(reasonOf(error) || "biometric_bridge_error");
    }
  });
}
