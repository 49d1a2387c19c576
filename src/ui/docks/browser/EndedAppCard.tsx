import { useEffect, useEffectEvent } from "react";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { bringBackApp, bringBackUnasked, comingPages } from "./bring-back-app.ts";

interface EndedAppCardProps {
  url: string;
  /** The owner looks at its tab. */
  isActive: boolean;
  onShow: (url: string) => void;
}

/** Over a page of the owner's own whose server has ended, as all do with the studio. To the browser, it is one that can't be reached. */
export function EndedAppCard({ url, isActive, onShow }: EndedAppCardProps) {
  const isComing = useServiceState(comingPages, (pages) => pages.includes(url));
  const show = useEffectEvent(onShow);

  useEffect(() => {
    if (isActive) void bringBackUnasked(url).then((address) => address && show(address));
  }, [isActive, url]);

  async function start() {
    const back = await bringBackApp(url);
    if ("url" in back) onShow(back.url);
    else showToast(back.error, { tone: "failed" });
  }

  return (
    // The browser's own page below speaks of proxies and firewalls.
    <div className="absolute inset-0 flex items-start justify-center bg-pane p-3">
      <Card
        title={isComing ? "Your page comes back in a moment" : "Your page isn't being shown at the moment"}
        buttons={<Button size="small" kind="primary" isBusy={isComing} onClick={start}>Show it again</Button>}
      >
        Nothing of it is lost: it lies in your project.
      </Card>
    </div>
  );
}
