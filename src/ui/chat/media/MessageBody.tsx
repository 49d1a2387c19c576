/*
 * Draws a reply as a run of Markdown parts and media players. MessageBody has one GrowingMessage
 * cut the content into segments; media goes to a MediaPlayer, and text that isn't blank goes to
 * the memoized MarkdownPart. Links found within the Markdown come back through renderDocCard and
 * renderMediaLink, which set InTextContext so that what they return is as low as the line. Both
 * stand outside the components and so stay the same from render to render.
 */
import { memo, Suspense, useMemo, useState } from "react";
import { readBridgeAddress } from "#platform/bridge-address.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { Skeleton } from "../../kit/signs/Skeleton.tsx";
import { MarkdownView } from "../markdown/MarkdownView.tsx";
import { detectMediaType } from "./media-type.ts";
import { InTextContext } from "./MediaCard.tsx";
import { MediaPlayer } from "./MediaPlayer.tsx";
import { GrowingMessage } from "./message-segments.ts";
import { openWebLink } from "./web-link-opener.ts";

const MarkdownDocCard = lazyPart(() => import("./documents/MarkdownDocCard.tsx").then((module) => module.MarkdownDocCard));

interface MessageBodyProps {
  content: string;
  settings: AppSettings;
}

/** The text of a reply with the media in it. */
export function MessageBody({ content, settings }: MessageBodyProps) {
  // Made once per mounted message and kept, so that each longer content is read by the same
  // object.
  const [message] = useState(() => new GrowingMessage());
  const segments = useMemo(() => message.read(content), [message, content]);
  // With the index as key, a part keeps its component and state only while its place in the list
  // and its kind stay the same.
  return segments.map((segment, index) =>
    segment.kind === "media" ? (
      <div key={index} className="min-w-0">
        <MediaPlayer mediaType={segment.mediaType} src={segment.src} title={segment.title} />
      </div>
    ) : (
      segment.text.trim() && <MarkdownPart key={index} text={segment.text} settings={settings} />
    ),
  );
}

/** While a reply grows behind it, a finished part is neither read nor drawn again. */
const MarkdownPart = memo(function MarkdownPart({ text, settings }: { text: string; settings: AppSettings }) {
  return (
    <MarkdownView
      content={text}
      settings={settings}
      onOpenWebUrl={openWebLink}
      renderMarkdownDocCard={renderDocCard}
      renderInlineMediaLink={renderMediaLink}
    />
  );
});

function renderDocCard(address: string, label: string) {
  return (
    <InTextContext value>
      <Suspense fallback={<Skeleton className="inline-block! h-5 w-24 align-bottom" />}>
        <MarkdownDocCard source={address} label={label} />
      </Suspense>
    </InTextContext>
  );
}

function renderMediaLink(address: string, label: string, isPicture = false) {
  // A bridge address carries the real source in its "path" or "url" parameter, so the type is
  // judged by that, and by the address itself where there is no bridge.
  const bridged = readBridgeAddress(address)?.searchParams;
  const type = detectMediaType(bridged?.get("path") ?? bridged?.get("url") ?? address);
  // Matches .md at the end or before # or ?: "notes.md#L3" is a document, "notes.md.txt" is not.
  // For a document, as for an unknown type, no player is returned.
  const isDocument = type === "file" && /\.md(?:$|[#?])/i.test(address);
  if (!type || isDocument) return undefined;
  return (
    <InTextContext value>
      <MediaPlayer mediaType={type} src={address} title={label} isLinked={!isPicture} />
    </InTextContext>
  );
}
