import { Play } from "lucide-react";
import { useEffect, useState } from "react";
import type { CrossBrowserEngine } from "#common/operations/mission-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { runningAppOf } from "#workbench/card-context/running-apps.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { MarkdownView } from "../../../chat/markdown/MarkdownView.tsx";
import { Button } from "../../../kit/controls/Button.tsx";

interface Engines {
  installed: CrossBrowserEngine[];
  /** What to do to have the others. */
  hints: string[];
}

const localServer = "http://127.0.0.1:5173";

/** Opens the page at hand in every browser of this machine. */
export function CrossBrowserQa({ currentUrl, workspacePath }: { currentUrl: string; workspacePath: string }) {
  const [engines, setEngines] = useState<Engines>({ installed: ["chromium"], hints: [] });
  const [isRunning, setIsRunning] = useState(false);
  const [result, setResult] = useState({ of: "", text: "" });
  useEffect(() => {
    void getShellBridge()?.qaCrossBrowserStatus?.().then(({ engines: { firefox, webkit } }) => {
      setEngines({
        installed: ["chromium", ...(firefox.installed ? ["firefox" as const] : []), ...(webkit.installed ? ["webkit" as const] : [])],
        hints: [firefox, webkit].flatMap(({ installed, hint }) => (!installed && hint ? [hint] : [])),
      });
    }, () => {});
  }, []);
  if (!getShellBridge()?.qaCrossBrowserRun) return null;
  // The studio shows an app beside its browser as well, at a port of its own.
  const url = /^https?:/i.test(currentUrl) ? currentUrl : runningAppOf(workspacePath) || localServer;

  async function run() {
    const tell = (text: string) => setResult({ of: workspacePath, text });
    setIsRunning(true);
    try {
      const answer = await missionControlService.runCrossBrowserQa(url, engines.installed);
      if (answer) tell(answer.ok ? answer.markdownMatrix || answer.summary || "Cross-browser QA completed." : answer.error || "QA run failed");
    } catch (error) {
      tell(`Cross-browser QA error: ${reasonOf(error)}`);
    }
    setIsRunning(false);
  }

  return (
    <section className="flex flex-col gap-2">
      <h3 className="caps pt-2">Other browsers</h3>
      <div className="flex items-center gap-2">
        <span className="min-w-0 flex-1 truncate text-soft" title={url}>{url}</span>
        <Button size="small" icon={Play} isBusy={isRunning} onClick={() => void run()}>{`Check in ${engines.installed.length === 1 ? "Chromium" : `${engines.installed.length} browsers`}`}</Button>
      </div>
      <p className="text-soft">The page opens as for somebody who isn't signed in.</p>
      {engines.hints.map((hint) => <p key={hint} className="text-soft">{hint}</p>)}
      {result.of === workspacePath && result.text && <MarkdownView content={result.text} />}
    </section>
  );
}
