import { Eye } from "lucide-react";
import { reasonOf } from "#common/text/reason-of.ts";
import { tellDecision } from "#workbench/mission/phone/ask-home.ts";
import { decline } from "#workbench/mission/phone/home-mission.ts";
import type { WaitingRelease } from "#workbench/mission/phone/phone-mission.ts";
import { Button } from "../kit/controls/Button.tsx";
import { showToast } from "../kit/overlays/show-toast.ts";
import { FingerprintApprovalCard, type LiveApproval } from "../chat/mobile/map/FingerprintApprovalCard.tsx";

/** The tested version at home. The owner looks at it, and says whether his customers get it. */
export function ReleaseCard({ release, isPutOff, onLook }: { release: WaitingRelease; isPutOff: boolean; onLook: () => void }) {
  const { id, projectName, address, standing } = release;

  function refuse() {
    decline(id);
    showToast("It stays as it is for your customers. You find it at the end of the map, beneath “Put off”.");
  }

  async function approve(approval: LiveApproval) {
    try {
      showToast((await tellDecision({ about: "release", releaseId: id, ...approval })).message);
      return true;
    } catch (error) {
      // On the card it would stand on, also once the computer answers again, or beside the next version.
      showToast(`The approval did not get through. ${reasonOf(error)}`, { tone: "failed" });
      return false;
    }
  }

  return (
    <FingerprintApprovalCard
      projectName={projectName}
      answers={id}
      isInDoubt={release.isBlocked}
      standing={[address && `It goes to ${address}.`, standing].filter(Boolean).join(" ")}
      onApprove={approve}
      otherButtons={
        <>
          <Button icon={Eye} onClick={onLook}>Look at it</Button>
          {!isPutOff && <Button answers={id} onClick={refuse}>Not yet</Button>}
        </>
      }
    />
  );
}
