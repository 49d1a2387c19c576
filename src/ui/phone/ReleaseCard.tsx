import { Eye } from "lucide-react";
import { tellDecision } from "#workbench/mission/phone/ask-home.ts";
import { decline } from "#workbench/mission/phone/home-mission.ts";
import type { WaitingRelease } from "#workbench/mission/phone/phone-mission.ts";
import { Button } from "../kit/controls/Button.tsx";
import { showToast } from "../kit/overlays/show-toast.ts";
import { FingerprintApprovalCard } from "../chat/mobile/map/FingerprintApprovalCard.tsx";

/** The tested version at home. The owner looks at it, and says whether his customers get it. */
export function ReleaseCard({ release, onLook }: { release: WaitingRelease; onLook: () => void }) {
  const { id, projectName, address, standing } = release;

  function refuse() {
    decline(id);
    showToast("It stays as it is for your customers. Write in the chat what should be different.");
  }

  return (
    <FingerprintApprovalCard
      projectName={projectName}
      answers={id}
      standing={[address && `It goes to ${address}.`, standing].filter(Boolean).join(" ")}
      onApprove={async (approval) => showToast(await tellDecision({ about: "release", releaseId: id, ...approval }))}
      otherButtons={
        <>
          <Button icon={Eye} onClick={onLook}>Look at it</Button>
          <Button answers={id} onClick={refuse}>Not yet</Button>
        </>
      }
    />
  );
}
