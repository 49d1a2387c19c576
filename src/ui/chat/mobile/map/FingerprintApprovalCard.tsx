import { Fingerprint, Rocket } from "lucide-react";
import { useRef, useState, type ReactNode } from "react";
import { reasonOf } from "#common/text/reason-of.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { requestBiometricApproval } from "#platform/phone/biometric-approval.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Card } from "../../../kit/layout/Card.tsx";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";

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
  /** They have found something against it, or aren't done yet. */
  isInDoubt: boolean;
  /** Rejects when the approval doesn't get through. False where it doesn't, and the owner knows it already. */
  onApprove: (approval: LiveApproval) => Promise<boolean>;
  otherButtons?: ReactNode;
}

/** The last yes before the app goes live. The phone's app asks for a finger; elsewhere the owner's tap counts. */
export function FingerprintApprovalCard({ projectName, answers, standing, isInDoubt, onApprove, otherButtons }: FingerprintApprovalCardProps) {
  const [status, setStatus] = useState("");
  const [isAsked, setIsAsked] = useState(false);
  const isOwnersHand = useRef(false);
  const hasFinger = getPhoneBridge()?.promptBiometricApproval !== undefined;

  async function approve() {
    const { approved } = await requestBiometricApproval("Approve Review Before Live", "Confirm biometric unlock to authorize live changes");
    setStatus(approved ? await send() : "Biometric verification cancelled");
  }

  async function send(): Promise<string> {
    try {
      const isThrough = await onApprove({
        receipt: hasFinger ? "Approved Review Before Live via Fingerprint" : "Approved Review Before Live",
        note: hasFinger ? "Owner approved Review Before Live gate via biometric verification." : "Owner approved Review Before Live gate.",
        isOwnersHand: isOwnersHand.current,
      });
      if (!isThrough) return "";
      return hasFinger ? "Fingerprint verified — approval sent" : "Approval sent";
    } catch (error) {
      return `The approval did not get through. ${reasonOf(error)}`;
    }
  }

  const consequence = `Your customers see this version${projectName && ` of ${projectName}`} then. ${standing}`;
  return (
    <div onClickCapture={({ isTrusted }) => void (isOwnersHand.current = isTrusted)}>
      <Card
        tone="waiting"
        title={isInDoubt ? "Take it live? Read first what the checks say." : "The plan is done and tested. Your word takes it live."}
        buttons={
          <>
            {otherButtons}
            <Button kind={isInDoubt ? "secondary" : "primary"} icon={hasFinger ? Fingerprint : Rocket} answers={answers} onClick={isInDoubt ? () => setIsAsked(true) : approve}>
              {hasFinger ? "Approve with your finger" : "Take it live"}
            </Button>
          </>
        }
      >
        {consequence}
        {status && <output className="mt-1 block">{status}</output>}
      </Card>
      <ConfirmDialog isOpen={isAsked} title="Take it live all the same?" text={consequence} confirmLabel="Take it live" isDangerous onConfirm={() => void approve()} onClose={() => setIsAsked(false)} />
    </div>
  );
}
