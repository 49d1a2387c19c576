/*
 * Draws a picture in a Markdown text. The hook of the surrounding view may draw it first; where it
 * returns nothing, the address decides between an image element, a card that waits for consent,
 * and the bare label or a link.
 */
import { useContext, useState } from "react";
import { useLoadingConsent } from "../media/loading-consent.ts";
import { outsideAddressOf } from "../media/media-address.ts";
import { HeldMedia, InTextContext } from "../media/MediaCard.tsx";
import { MarkdownHooksContext } from "./markdown-hooks.ts";
import { WebLink } from "./MarkdownLink.tsx";

export function MarkdownPicture({ address, label }: { address: string; label: string }) {
  const { renderInlineMediaLink } = useContext(MarkdownHooksContext);
  // The key gives each address fresh state, so that a failed load of one address doesn't hide the
  // next.
  return renderInlineMediaLink?.(address, label, true) ?? <PlainPicture key={address} address={address} label={label} />;
}

/** A picture whose address doesn't tell that it is one, or in a document. */
function PlainPicture({ address, label }: { address: string; label: string }) {
  const outside = outsideAddressOf(address);
  const { holdsPictures } = useContext(MarkdownHooksContext);
  const { isHeld, load } = useLoadingConsent(outside, holdsPictures);
  const [hasFailed, setHasFailed] = useState(false);
  // Stands below the hooks, which have to run in the same order at each drawing. With no outside
  // address, only image data, a blob or a bridge path goes on to be loaded.
  if (!outside && !/^(?:data:image\/|blob:|\/api\/bridge\/)/i.test(address)) return label;
  if (hasFailed) return outside ? <WebLink address={outside.href} label={label} /> : label;
  if (isHeld && outside) {
    return (
      <InTextContext value>
        <HeldMedia title={label} host={outside.host} onLoad={load} />
      </InTextContext>
    );
  }
  return (
    <img
      src={address}
      alt={label}
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setHasFailed(true)}
      className="my-1 inline-block max-h-[420px] max-w-full rounded-control border border-line"
    />
  );
}
