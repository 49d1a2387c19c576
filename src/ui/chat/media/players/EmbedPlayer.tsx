import { CirclePlay } from "lucide-react";
import { useState } from "react";
import { MediaCard } from "../MediaCard.tsx";
import { servicePlayer, type ServiceType } from "../services.ts";

const shapes = {
  film: "aspect-video w-full max-w-[560px]",
  upright: "h-[580px] w-[325px] max-w-full",
  sound: "h-[152px] w-full max-w-[560px]",
};

/** A service's player. The service learns of it when the owner starts it, not before. */
export function EmbedPlayer({ service, source, title }: { service: ServiceType; source: string; title?: string }) {
  const [isStarted, setIsStarted] = useState(false);
  const player = servicePlayer(service, source);
  if (!player) return null;
  const name = title && title !== source ? title : `${player.name} ${player.shape === "sound" ? "audio" : "video"}`;
  if (!isStarted) {
    const label = `Play from ${player.name}`;
    return <MediaCard icon={CirclePlay} title={name} note={label} labelInText={label} onOpen={() => setIsStarted(true)} />;
  }
  return (
    <iframe
      ref={takeFocus}
      src={player.address}
      title={name}
      sandbox="allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox allow-presentation"
      allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
      // Some services play nothing for a page that doesn't say where it lives.
      referrerPolicy="strict-origin-when-cross-origin"
      className={`my-1 block rounded-control border border-line bg-window ${shapes[player.shape]}`}
    />
  );
}

/** The button that had it is gone. */
function takeFocus(frame: HTMLIFrameElement | null): void {
  frame?.focus();
}
