import { ShieldCheck } from "lucide-react";
import { useState } from "react";
import type { SecurityFinding } from "#common/operations/studio-operations.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { checkProject } from "#workbench/studio/security/check-project.ts";
import { securityShield } from "#workbench/studio/security/security-shield.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import type { Tone } from "../../kit/tone.ts";

const tones = { pass: "done", warn: "waiting", fail: "failed", critical: "failed", warning: "waiting", info: "neutral" } as const satisfies Record<string, Tone>;

/** What each check is about, for somebody who doesn't program. */
const subjects: Partial<Record<string, string>> = {
  tsc: "Errors in the code", build_ready: "Build", security_shield: "Keys and passwords", slopsquatting: "Packages", live_console: "Errors in the page", rollback_tag: "Way back",
};

/** Whether the project may go live, and what stands against it. */
export function ReleaseChecks({ cwd, onOpen }: { cwd: string; onOpen: () => void }) {
  const consoleErrorsCount = useBrowserAgent(({ recentConsoleErrors }) => recentConsoleErrors.length);
  const { findings } = useServiceState(securityShield);
  const [checked, setChecked] = useState<Awaited<ReturnType<typeof checkProject>> | null>(null);
  const [isRunning, setIsRunning] = useState(false);

  async function check() {
    setIsRunning(true);
    setChecked(await checkProject({ cwd, address: projectHub.getActiveProject()?.targetUrl ?? "", consoleErrorsCount }));
    setIsRunning(false);
  }

  async function show({ source, line }: SecurityFinding) {
    await codeWorkbench.openFile(source, line);
    onOpen();
  }

  const button = <Button kind="primary" isBusy={isRunning} onClick={() => void check()}>{checked ? "Check again" : "Check the project"}</Button>;
  if (!checked) return <EmptyState icon={ShieldCheck} action={button}>Checks for errors in the code and the page, for leaked keys and for packages that pretend to be others.</EmptyState>;
  // What the page can tell by itself is no reason to call the project ready.
  if (checked.report.checks.some(({ blocking, severity }) => blocking && severity === "warn")) {
    return <EmptyState icon={ShieldCheck} action={button}>The studio's program on this computer didn't answer, so the project is not checked yet.</EmptyState>;
  }
  const { report, packages } = checked;
  return (
    <ScrollArea className="flex flex-col gap-3 p-3">
      <header className="flex items-center gap-2">
        <h3 className="min-w-0 flex-1 font-semibold">{report.readyToDeploy ? "Ready to go live" : "Not ready to go live"}</h3>
        {button}
      </header>
      {report.checks.map(({ id, label, severity, detail }) => (
        <div key={id} title={label}>
          <StatusLine tone={tones[severity]}>{subjects[id] ?? label}</StatusLine>
          <p className="pl-4 text-soft wrap-anywhere">{detail}</p>
        </div>
      ))}
      {packages.findings.map(({ packageName, detail }) => (
        <Card key={packageName} title={packageName} tone="failed">{detail}</Card>
      ))}
      {findings.map((finding) => (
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
    </ScrollArea>
  );
}
