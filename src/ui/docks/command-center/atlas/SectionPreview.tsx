import { Crosshair } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { LiveWebview, type LiveWebviewHandle } from "../../live-page/LiveWebview.tsx";
import { endPickerScript, pickedElementIn, startPickerScript } from "./preview-picker-script.ts";

interface SectionPreviewProps {
  cwd: string;
  title: string;
  route: string;
  onPick: (element: string) => void;
}

/** The section as it runs; the owner can point at something in it. */
export function SectionPreview({ cwd, title, route, onPick }: SectionPreviewProps) {
  const server = useServerAddress(cwd);
  const view = useRef<LiveWebviewHandle>(null);
  const [isPicking, setIsPicking] = useState(false);

  function togglePicker() {
    setIsPicking(!isPicking);
    view.current?.executeJavaScript(isPicking ? endPickerScript : startPickerScript).catch(() => {});
    if (!isPicking) view.current?.focus();
  }

  function hear({ message }: { message: string }) {
    const element = isPicking ? pickedElementIn(message) : null;
    if (!element) return;
    setIsPicking(false);
    onPick(element);
  }

  if (server === null) return null;
  if (!server) {
    return <p className="rounded-control border border-dashed border-line px-3 py-2 text-soft">Start your app on the live page, and this section shows here as it runs.</p>;
  }
  return (
    <div className="flex h-80 shrink-0 flex-col overflow-hidden rounded-control border border-line">
      <div className="relative min-h-0 flex-1">
        <LiveWebview
          ref={view}
          label={`Preview of ${title}`}
          url={new URL(openablePart(route), server).href}
          onConsole={hear}
          onNavigate={() => setIsPicking(false)}
        />
      </div>
      <div className="flex items-center gap-2 border-t border-line py-1 pr-1 pl-3">
        <output className="min-w-0 flex-1 truncate text-soft">{isPicking ? "Click what should change." : "As it runs now"}</output>
        <Button size="small" icon={Crosshair} aria-pressed={isPicking} onClick={togglePicker}>{isPicking ? "Stop pointing" : "Point at it"}</Button>
      </div>
    </div>
  );
}

/** "" while the app doesn't run, null until that is known. */
function useServerAddress(cwd: string): string | null {
  const [address, setAddress] = useState<string | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const look = async () => {
      const server = await getShellBridge()?.qaManageDevServer?.({ action: "status", cwd }).catch(() => null);
      if (isCurrent) setAddress((server?.running && server.url) || "");
    };
    void look();
    return () => void (isCurrent = false);
  }, [cwd]);
  return address;
}

/** Of "/clients/[id]" only the list can be opened: which client is meant, nobody has said. */
function openablePart(route: string): string {
  const segments = route.split("/");
  const end = segments.findIndex((segment) => /^[[:*]/.test(segment));
  return (end < 0 ? segments : segments.slice(0, end)).join("/") || "/";
}
