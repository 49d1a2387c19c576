import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { folderOfApp } from "#workbench/card-context/app-folders.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Card } from "../../kit/layout/Card.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** Over a page of the owner's own whose server has ended, as all do with the studio. To the browser, it is one that can't be reached. */
export function EndedAppCard({ url, onShow }: { url: string; onShow: (url: string) => void }) {
  async function start() {
    const { port, pathname, search, hash } = new URL(url);
    const started = await getShellBridge()?.qaManageDevServer?.({ action: "start", cwd: folderOfApp(url), portHint: Number(port) }).catch(asFailure);
    if (started?.ok && "url" in started && started.url) onShow(new URL(pathname + search + hash, started.url).href);
    else showToast(started?.error ?? "That needs the studio's program on this computer.", { tone: "failed" });
  }
  return (
    // The browser's own page below speaks of proxies and firewalls.
    <div className="absolute inset-0 flex items-start justify-center bg-pane p-3">
      <Card title="Your page isn't being shown at the moment" buttons={<Button size="small" kind="primary" onClick={start}>Show it again</Button>}>
        Nothing of it is lost: it lies in your project.
      </Card>
    </div>
  );
}
