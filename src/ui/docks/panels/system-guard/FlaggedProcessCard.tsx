/*
 * Shows one flagged process and the steps its owner can take: hash its file, ask VirusTotal about
 * that hash, or end it. The steps build on each other: the lookup button appears only once a hash
 * has been computed and a key is present, and ending needs a second press on a confirming button.
 * The hash, the verdict and the open question live in this card and are gone when it unmounts.
 */
import { useState } from "react";
import type { FlaggedProcess } from "#common/operations/system-guard-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { copyText } from "#platform/copy-text.ts";
import { systemGuardService } from "#workbench/system-guard/system-guard-service.ts";
import type { HashVerdict } from "#workbench/system-guard/virus-total.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Card } from "../../../kit/layout/Card.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";

/** The button that was pressed makes way for it. */
const focus = (button: HTMLButtonElement | null) => button?.focus();

interface FlaggedProcessCardProps {
  flagged: FlaggedProcess;
  /** "" where the owner has given none. */
  virusTotalKey: string;
}

export function FlaggedProcessCard({ flagged, virusTotalKey }: FlaggedProcessCardProps) {
  // The fallback name is used in the button, the question and the toast, so a process without a
  // name reads as "End flagged".
  const { severity, title, detail, exePath, pid, processName = "flagged" } = flagged;
  const [hash, setHash] = useState("");
  const [verdict, setVerdict] = useState<HashVerdict | null>(null);
  // One field for three steps, so each button can tell whether it is the busy one.
  const [running, setRunning] = useState<"hash" | "lookup" | "end" | null>(null);
  const [isAsking, setIsAsking] = useState(false);

  // Wraps each step so that its button is busy from the press until the work has settled. The work
  // reports its own failures by toast.
  async function run(step: NonNullable<typeof running>, work: () => Promise<void>) {
    setRunning(step);
    await work();
    setRunning(null);
  }

  const copyHash = (path: string) => run("hash", async () => {
    const result = await systemGuardService.hashLocalExecutable(path);
    if (!result.ok) return showToast(result.error || "Could not hash executable.", { tone: "failed" });
    // Kept before copying is tried, so the lookup becomes possible even where the clipboard
    // refuses.
    setHash(result.sha256);
    // A rejected copy becomes false instead of an error, and the toast then leaves out the word
    // "copied" but still shows the first 16 characters.
    const hasCopied = await copyText(result.sha256).then(() => true, () => false);
    showToast(`SHA-256${hasCopied ? " copied" : ""}: ${firstCharacters(result.sha256, 16)}…`);
  });

  const end = (id: number) => run("end", async () => {
    const result = await systemGuardService.killProcessManual(id, false);
    // The question closes whatever the outcome, so another try has to be confirmed anew.
    setIsAsking(false);
    if (result.ok) showToast(`Terminated PID ${id} (${processName}).`, { tone: "done" });
    else showToast(result.error || `Failed to end PID ${id}.`, { tone: "failed" });
  });

  // While the question is open, its two buttons replace the others, and Cancel takes the focus as
  // it mounts, so a stray Enter doesn't end the process. A step is offered only where its input
  // exists: a path for the hash, a process id for ending.
  const buttons = isAsking && pid ? (
    <>
      <Button ref={focus} onClick={() => setIsAsking(false)}>Cancel</Button>
      <Button kind="danger" isBusy={running === "end"} onClick={() => void end(pid)}>End {processName}</Button>
    </>
  ) : (
    <>
      {exePath && <Button isBusy={running === "hash"} onClick={() => void copyHash(exePath)}>{hash ? `SHA256: ${firstCharacters(hash, 12)}…` : "Compute & Copy SHA-256"}</Button>}
      {hash && virusTotalKey && (
        <Button isBusy={running === "lookup"} onClick={() => void run("lookup", async () => setVerdict(await systemGuardService.checkVirusTotalHashOnly(hash, virusTotalKey)))}>
          Check VT Hash
        </Button>
      )}
      {pid && <Button onClick={() => setIsAsking(true)}>End PID #{pid}</Button>}
    </>
  );
  return (
    <Card tone={severity === "high" ? "failed" : "waiting"} title={title} buttons={buttons}>
      <p className="wrap-anywhere">{detail}</p>
      {verdict && <output className="block">{describeVerdict(verdict)}</output>}
      {isAsking && <p className="mt-2 text-strong">End it? What {processName} hasn't saved is lost.</p>}
    </Card>
  );
}

/**
 * Failure is told first, as only a successful verdict has counts. The counts are shown only for a
 * known hash; for an unknown one they would wrongly read as a clean result.
 */
export function describeVerdict(verdict: HashVerdict): string {
  if (!verdict.ok) return `VT error: ${verdict.error}`;
  const { found, malicious, suspicious, harmless } = verdict;
  return found ? `VT: ${malicious} malicious / ${suspicious} suspicious / ${harmless} clean` : "VT: Hash not seen on VirusTotal";
}
