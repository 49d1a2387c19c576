/*
 * Shows what the last check of the project found and lets the owner start another. The result
 * isn't taken from the call that checks: it is read from the shared state lastProjectCheck, and
 * only if it belongs to this cwd. From that follows one of three views: an invitation to check, a
 * note that nothing was looked at yet, or the list of findings, which also follows the security
 * shield. While the dock stands on this tab, a timer keeps comparing the checked files, so that
 * the title can say when the result is outdated.
 */
import { ShieldCheck } from "lucide-react";
import { useEffect, useState, type ReactNode } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { checkRelease } from "#agent/director/release/check-release.ts";
import type { SecurityFinding } from "#common/operations/studio-operations.ts";
import { whileShown } from "#platform/windows/while-shown.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import {
  checksOf, followCheckedFiles, lastProjectCheck, subjectOf, wasLookedAt, type ProjectCheck,
} from "#workbench/studio/security/check-project.ts";
import { securityShield } from "#workbench/studio/security/security-shield.ts";
import { dockState } from "../../docks/right-dock/dock-state.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import type { Tone } from "../../kit/tone.ts";

/**
 * One table for the severities of both the checks and the shield's findings. Through "satisfies"
 * the keys stay exact, so a severity that has no tone here shows up as a type error where the
 * table is read.
 */
const tones = { pass: "done", warn: "waiting", fail: "failed", critical: "failed", warning: "waiting", info: "neutral" } as const satisfies Record<string, Tone>;
const followMs = 4000;

/** Whether the project may go live, and what stands against it. */
export function ReleaseChecks({ cwd, onOpen }: { cwd: string; onOpen: () => void }) {
  // A check of another project counts as none, so after a change of project its result can't stand
  // under the wrong name.
  const checked = useServiceState(lastProjectCheck, (check) => (check?.cwd === cwd ? check : null));
  // Holds the cwd that is being checked instead of a yes or no, so the button is busy only for the
  // project it was pressed in.
  const [checking, setChecking] = useState("");
  const isShown = useServiceState(dockState, ({ tab }) => tab === "vyra_ide");
  // The value returned by whileShown serves as the effect's cleanup, which React runs when the
  // dock leaves this tab or the component goes.
  useEffect(() => (isShown ? whileShown(followFiles) : undefined), [isShown]);

  async function check() {
    setChecking(cwd);
    // A failure is swallowed so that the next line still frees the button; the view goes on
    // showing whatever lastProjectCheck holds.
    await checkRelease(dockedBrowserAgent, cwd).catch(() => {});
    // Another project may have been started meanwhile: if A is still being checked when B is
    // started, the end of A finds "B" here and leaves it busy.
    setChecking((current) => (current === cwd ? "" : current));
  }

  const button = <Button kind="primary" isBusy={checking === cwd} onClick={() => void check()}>{checked ? "Check again" : "Check the project"}</Button>;
  if (!checked) return <EmptyState icon={ShieldCheck} action={button}>Checks for errors in the code and the page, for leaked keys and for packages that pretend to be others.</EmptyState>;
  // What the page can tell by itself is no reason to call the project ready.
  if (!wasLookedAt(checked)) {
    return <EmptyState icon={ShieldCheck} action={button}>The studio's program on this computer didn't answer, so the project is not checked yet.</EmptyState>;
  }
  return <Found checked={checked} button={button} onOpen={onOpen} />;
}

/**
 * A component of its own, so that it follows the shield only once there is a result to show.
 */
function Found({ checked, button, onOpen }: { checked: ProjectCheck; button: ReactNode; onOpen: () => void }) {
  const shield = useServiceState(securityShield);
  const checks = checksOf(checked, shield);

  async function show({ source, line }: SecurityFinding) {
    // The page changes only after the file has been opened; if opening fails, the findings stay in
    // view.
    await codeWorkbench.openFile(source, line);
    onOpen();
  }

  return (
    <ScrollArea className="flex flex-col gap-3 p-3">
      <header className="flex items-center gap-2">
        <h3 className="min-w-0 flex-1 font-semibold">{titleOf(checked, checks)}</h3>
        {button}
      </header>
      {checks.map((check) => (
        <div key={check.id} title={check.label}>
          <StatusLine tone={tones[check.severity]}>{subjectOf(check)}</StatusLine>
          <p className="pl-4 text-soft wrap-anywhere">{check.detail}</p>
        </div>
      ))}
      {checked.packages.findings.map(({ packageName, detail }) => (
        <Card key={packageName} title={packageName} tone="failed">{detail}</Card>
      ))}
      {shield.findings.map((finding) => (
        <Card
          key={finding.id}
          title={finding.title}
          tone={tones[finding.severity]}
          buttons={
            <>
              <Button onClick={() => securityShield.dismissFinding(finding.id)}>Dismiss</Button>
              {finding.line && <Button onClick={() => void show(finding)}>Show</Button>}
            </>
          }
        >
          <p>{finding.detail}</p>
          <p>{finding.remediation}</p>
        </Card>
      ))}
      {securityShield.dismissedIn(checked.cwd).length > 0 && (
        <Button kind="quiet" className="self-start" onClick={() => void securityShield.recallDismissed()}>Show again what I dismissed</Button>
      )}
    </ScrollArea>
  );
}

/** Others write in the project as well. */
function followFiles(): () => void {
  // Compares once right away, as the first tick of the timer comes only after four seconds.
  void followCheckedFiles();
  const timer = setInterval(() => void followCheckedFiles(), followMs);
  return () => clearInterval(timer);
}

/**
 * The order decides. An outdated check says nothing about going live, whatever it found. After
 * that only blocking checks count: one that hasn't passed gives "Not ready", while one that passed
 * with "warn" only takes the word "Ready" away. A failed check that isn't blocking stays in the
 * list without changing the title.
 */
function titleOf({ isOutdated }: ProjectCheck, checks: ReturnType<typeof checksOf>): string {
  if (isOutdated) return "Changed since it was checked";
  const blocking = checks.filter((check) => check.blocking);
  if (blocking.some(({ passed }) => !passed)) return "Not ready to go live";
  return blocking.some(({ severity }) => severity === "warn") ? "Nothing found against going live" : "Ready to go live";
}
