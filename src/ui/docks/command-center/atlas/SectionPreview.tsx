/*
 * Runs the section's route in a webview and lets the owner point at an element in it. The
 * project's server comes first: until it runs, there is a start button and no view. Pointing works
 * by a script sent into the page, which answers through the page's console; `hear` reads the
 * answer and passes the element on.
 */
import { Crosshair, Play } from "lucide-react";
import { useRef, useState } from "react";
import { Button } from "../../../kit/controls/Button.tsx";
import { addressOfRoute } from "../../live-page/live-address.ts";
import { LiveWebview, type LiveWebviewHandle } from "../../live-page/LiveWebview.tsx";
import { useProjectServer } from "../../live-page/use-project-server.ts";
import { endPickerScript, pickedElementIn, startPickerScript } from "./preview-picker-script.ts";

interface SectionPreviewProps {
  /** Where the section is worked on, and so where it runs. */
  folder: string;
  title: string;
  route: string;
  onPick: (element: string) => void;
}

/** The section as it runs; the owner can point at something in it. */
export function SectionPreview({ folder, title, route, onPick }: SectionPreviewProps) {
  const place = useRef<HTMLDivElement>(null);
  const view = useRef<LiveWebviewHandle>(null);
  const [server, startServer] = useProjectServer(folder, place);
  // Also ends when the view goes to a new page.
  const [isPicking, setIsPicking] = useState(false);
  // Starts as true, so the line below reads "Loading" until the page reports otherwise.
  const [isLoading, setIsLoading] = useState(true);
  const isRunning = server.state === "running";
  // The first that applies wins: pointing, then the running page, then the server's error, then
  // the invitation to start. While the state is "unknown" it stays blank.
  const said = isPicking ? "Click what should change." : isRunning ? (isLoading ? "Loading" : "As it runs now") : server.error || (server.state === "unknown" ? "" : "Start your app to see this section as it runs.");

  function togglePicker() {
    setIsPicking(!isPicking);
    // `isPicking` is still the value from before the press, so true means the picker has to end.
    // With no view mounted the whole chain is skipped.
    view.current?.executeJavaScript(isPicking ? endPickerScript : startPickerScript).catch(() => {});
  }

  function hear({ message }: { message: string }) {
    // The page's other console messages come through here too; they are ignored unless the owner
    // is pointing and the message holds an element.
    const element = isPicking ? pickedElementIn(message) : null;
    if (!element) return;
    setIsPicking(false);
    onPick(element);
  }

  return (
    <div ref={place} className="flex shrink-0 flex-col overflow-hidden rounded-control border border-line">
      {isRunning && (
        <div className="relative h-72 border-b border-line">
          <LiveWebview
            ref={view}
            label={`Preview of ${title}`}
            url={addressOfRoute(server.url, route)}
            onState={(page) => setIsLoading(page.isLoading)}
            onConsole={hear}
            onNavigate={(_, isNewPage) => isNewPage && setIsPicking(false)}
          />
        </div>
      )}
      <div className="flex min-h-9 items-center gap-2 py-1 pr-1 pl-3">
        <output className="min-w-0 flex-1 text-soft">{said}</output>
        {isRunning ? (
          <Button size="small" icon={Crosshair} aria-pressed={isPicking} onClick={togglePicker}>{isPicking ? "Stop pointing" : "Point at it"}</Button>
        ) : (
          <Button size="small" icon={Play} isBusy={server.state === "starting"} onClick={startServer}>Start it</Button>
        )}
      </div>
    </div>
  );
}
