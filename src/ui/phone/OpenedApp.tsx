/*
 * Opens a bot's app in a sheet, inside a sandboxed iframe that `AppFrame` runs. The app's content
 * and each change made in it go through `askBotsApp`, so the phone is just a window onto it.
 * Prompts and errands of the app are not carried out here; a toast points to the computer instead.
 */
import { AppWindow } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { appFrameSandbox } from "#common/bots/app-frame.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OpenedApp as App } from "#conversation/session/chat-types.ts";
import { askBotsApp } from "#workbench/mission/phone/ask-home.ts";
import { appRequestSchema } from "#workbench/mission/phone/phone-mission.ts";
import { AppFrame } from "../bots/apps/app-frame.ts";
import { holdsPastes } from "../bots/apps/connect-database.ts";
import { Button } from "../kit/controls/Button.tsx";
import { showToast } from "../kit/overlays/show-toast.ts";
import { Sheet } from "../kit/overlays/Sheet.tsx";

/** On the phone, below the reply that has opened it on the computer: a bot's app. What its owner changes here is kept there. */
export function OpenedApp({ app: { url, title } }: { app: App }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Button size="small" icon={AppWindow} onClick={() => setIsOpen(true)} className="w-fit max-w-full">
        <span className="truncate">{`Open “${title}”`}</span>
      </Button>
      <Sheet isOpen={isOpen} onClose={() => setIsOpen(false)} title={title}>
        <AppAtHome url={url} title={title} onEnd={() => setIsOpen(false)} />
      </Sheet>
    </>
  );
}

const tell = (error: unknown) => showToast(reasonOf(error), { tone: "failed" });
const tellOfComputer = () => showToast("This can only be done at your computer. What you enter here is kept.");

function AppAtHome({ url, title, onEnd }: App & { onEnd: () => void }) {
  const element = useRef<HTMLIFrameElement>(null);
  // The parent passes a new `onEnd` at each render. As an effect event it is always the latest one
  // without being a dependency, so a render doesn't restart the app and lose what is being
  // entered.
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    if (!element.current) return;
    const frame = new AppFrame(element.current, {
      // The door of the computer serves the empty page as well.
      hasHost: true,
      // A failed load shows its reason and closes the sheet, as there is nothing to work with. The
      // empty text lets the promise still resolve.
      load: () => askBotsApp({ url, hasReadOutside: false }).catch((error: unknown) => {
        tell(error);
        end();
        return "";
      }),
      onPrompt: tellOfComputer,
      onErrand: tellOfComputer,
      // A change that doesn't fit the schema is not sent. If sending fails, the reason is shown
      // but the app stays open, unlike after a failed load.
      onRequest(change) {
        const { data: request } = appRequestSchema.safeParse({ url, change, hasReadOutside: holdsPastes(change) });
        if (request) askBotsApp(request).catch(tell);
      },
      onGivenUp: () => end(),
    });
    // Another `url` stops the old frame before a new one starts on the same element.
    return () => frame.stop();
  }, [url]);
  return <iframe ref={element} title={title} sandbox={appFrameSandbox} className="h-[80dvh] w-full border-0 bg-pane" />;
}
