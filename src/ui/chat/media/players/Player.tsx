/*
 * Decides what stands in a reply for a piece of media. A service's address goes to its embedded
 * player; everything else goes through useMediaAddress, whose state picks between the room kept
 * free, a card that waits for consent, a failure notice and the player for the type. A player that
 * reports an error leads to that same failure notice, which offers the outside address where there
 * is one.
 */
import { ExternalLink, FileX } from "lucide-react";
import { useContext, useState, type ReactNode } from "react";
import { WebLink } from "../../markdown/MarkdownLink.tsx";
import { DocumentCard } from "../documents/DocumentCard.tsx";
import { nameOfSource, outsideAddressOf } from "../media-address.ts";
import { HeldMedia, InTextContext, MediaCard } from "../MediaCard.tsx";
import type { MediaPlayerProps } from "../MediaPlayer.tsx";
import type { MediaType } from "../media-type.ts";
import { isService, type ServiceType } from "../services.ts";
import { useMediaAddress } from "../use-media-address.ts";
import { AudioPlayer } from "./AudioPlayer.tsx";
import { EmbedPlayer } from "./EmbedPlayer.tsx";
import { Picture } from "./Picture.tsx";
import { VideoPlayer } from "./VideoPlayer.tsx";

export function Player({ mediaType, src, title, isLinked, room }: MediaPlayerProps & { room: ReactNode }) {
  if (isService(mediaType)) return <EmbedPlayer service={mediaType} source={src} title={title} />;
  // A title that only repeats the address tells nothing, so a name drawn from the source takes its
  // place.
  const name = title && title !== src ? title : nameOfSource(src);
  return <OwnPlayer type={mediaType} source={src} title={name} isLinked={isLinked} room={room} />;
}

interface OwnPlayerProps {
  type: Exclude<MediaType, ServiceType>;
  source: string;
  title: string;
  isLinked?: boolean;
  room: ReactNode;
}

function OwnPlayer({ type, source, title, isLinked, room }: OwnPlayerProps) {
  // Documents pass true as the last argument: they load on a click anyway, so useMediaAddress
  // doesn't hold them back for consent.
  const media = useMediaAddress(type, source, title, type === "pdf" || type === "file");
  // Set by a player's onFail and not taken back here, so the notice stays until the component is
  // mounted anew.
  const [hasFailed, setHasFailed] = useState(false);
  if (media.state === "waiting") return room;
  if (media.state === "held") return <HeldMedia title={title} host={media.host} isLinked={isLinked} onLoad={media.load} />;
  if (media.state === "refused" || hasFailed) {
    // For linked media nothing is drawn at all, instead of a notice.
    return isLinked ? null : <FailedMedia title={title || "Media"} source={source} />;
  }
  const player = { address: media.address, title, onFail: () => setHasFailed(true) };
  switch (type) {
    case "audio":
      return <AudioPlayer {...player} className="my-1 w-[480px]" />;
    case "video":
      return <VideoPlayer {...player} className="my-1 max-w-[560px]" />;
    case "image":
      // Picture needs a greatest height in these classes: it is what limits its full-screen
      // placeholder.
      return <Picture {...player} className="my-1 mr-2 max-h-72 max-tablet:max-h-56" />;
    case "pdf":
    case "file":
      // Gets no onFail, so hasFailed stays false for documents and a failure to load them has to
      // be shown by the card.
      return <DocumentCard kind={type} address={media.address} title={title} />;
  }
}

/** What a page may not load can often still be opened. */
function FailedMedia({ title, source }: { title: string; source: string }) {
  const isInText = useContext(InTextContext);
  const outside = outsideAddressOf(source);
  if (!outside) return <MediaCard icon={FileX} title={title} note="Gone, or not open to the studio" />;
  if (isInText) return <WebLink address={outside.href} label={title} />;
  // With noopener the opened page gets no handle on this window, and noreferrer keeps this page's
  // address from it.
  const open = () => window.open(outside, "_blank", "noopener,noreferrer");
  return <MediaCard icon={ExternalLink} title={title} note={`Can’t be shown here. Open it on ${outside.host}`} onOpen={open} />;
}
