import { Fingerprint, Rocket } from "lucide-react";
import { useState, type ReactNode } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { requestBiometricApproval } from "#platform/phone/biometric-approval.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Card } from "../../../kit/layout/Card.tsx";

export interface LiveApproval {
  /** For the owner. */
  receipt: string;
  /** For whoever takes the app live. */
  note: string;
  /** The browser itself says that a hand has pressed the button. */
  isOwnersHand: boolean;
}

interface FingerprintApprovalCardProps {
  projectName: string;
  /** What he says yes to. */
  answers: string;
  /** What the checks say of it. */
  standing: string;
  /** Rejects when the approval doesn't get through. */
  onApprove: (approval: LiveApproval) => Promise<void>;
  otherButtons?: ReactNode;
}

/** The last yes before the app goes live. The phone's app asks for a finger; elsewhere the owner's tap counts. */
export function FingerprintApprovalCard({ projectName, answers, standing, onApprove, otherButtons }: FingerprintApprovalCardProps) {
  const [status, setStatus] = useState("");
  const hasFinger = getPhoneBridge()?.promptBiometricApproval !== undefined;

  async function approve(isOwnersHand: boolean) {
    const { approved } = await requestBiometricApproval("Approve Review Before Live", "Confirm biometric unlock to authorize live changes");
    setStatus(approved ? await send(isOwnersHand) : "Biometric verification cancelled");
  }

  async function send(isOwnersHand: boolean): Promise<string> {
    try {
      await onApprove({
        receipt: hasFinger ? "Approved Review Before Live via Fingerprint" : "Approved Review Before Live",
        note: hasFinger ? "Owner approved Review Before Live gate via biometric verification." : "Owner approved Review Before Live gate.",
        isOwnersHand,
      });
      return hasFinger ? "Fingerprint verified — approval sent" : "Approval sent";
    } catch (error) {
      return `The approval did not get through. ${reasonOf(error)}`;
    }
  }

  return (
    <Card
      tone="waiting"
      title="The plan is done and tested. Your word takes it live."
      buttons={
        <>
          {otherButtons}
          <Button kind="primary" icon={hasFinger ? Fingerprint : Rocket} answers={answers} onClick={({ isTrusted }) => approve(isTrusted)}>
            {hasFinger ? "Approve with your finger" : "Take it live"}
          </Button>
        </>
      }
    >
      {status ? <output>{status}</output> : `Your customers see this version${projectName && ` of ${projectName}`} then. ${standing}`}
    </Card>
  );
}
