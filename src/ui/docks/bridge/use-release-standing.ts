/*
 * Tells whether a project may go live, in words and flags, and has it checked while the owner is
 * asked. Until the check of this folder is through, it gives a text for the wait.
 */
import { useEffect, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { checkReleaseIfNeeded } from "#agent/director/release/check-release.ts";
import { describeReleaseStanding, lastProjectCheck } from "#workbench/studio/security/check-project.ts";
import { securityShield } from "#workbench/studio/security/security-shield.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** What the checks say of a project as it is now. It is checked once the owner is asked about going live. */
export function useReleaseStanding(folder: string, isAsked: boolean): { text: string; isBlocked: boolean; isChecked: boolean } {
  const check = useServiceState(lastProjectCheck);
  const findings = useServiceState(securityShield);
  // The folder and not a mere flag: when another folder is passed in, the comparison below fails
  // at once, before the effect has run.
  const [checkedFolder, setCheckedFolder] = useState<string | null>(null);
  useEffect(() => {
    if (!isAsked) return;
    let isWanted = true;
    // An answer that comes after the folder changed or the question closed finds isWanted false
    // and is dropped.
    void checkReleaseIfNeeded(dockedBrowserAgent, folder).then(() => isWanted && setCheckedFolder(folder));
    return () => {
      isWanted = false;
      setCheckedFolder(null);
    };
  }, [folder, isAsked]);
  return checkedFolder === folder ? { ...describeReleaseStanding(folder, check, findings), isChecked: true } : { text: "It is being checked…", isBlocked: false, isChecked: false };
}
