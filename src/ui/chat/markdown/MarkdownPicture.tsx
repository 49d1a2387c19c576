import { ImageDown } from "lucide-react";
import { useContext, useState } from "react";
import { parseWebAddress } from "#common/net/address.ts";
import { getUntrustedInputTaint } from "#conversation/limits/untrusted-data.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { MarkdownHooksContext } from "./markdown-hooks.ts";
import { MarkdownLink } from "./MarkdownLink.tsx";

/**
 * A page that misled the model can have it write what was said here into a picture's address. Where that
 * is suspected, pictures from elsewhere load only when the owner asks for them.
 */
export function MarkdownPicture({ address, label }: { address: string; label: string }) {
  const { renderInlineMediaLink } = useContext(MarkdownHooksContext);
  const [isWanted, setIsWanted] = useState(() => !getUntrustedInputTaint(getCurrentChatSessionId()).suspectedPromptInjection);
  const [hasFailed, setHasFailed] = useState(false);
  const media = renderInlineMediaLink?.(address, label);
  if (media) return media;

  const isRemote = /^https?:\/\//i.test(address);
  if (!isRemote && !/^(?:data:image\/|blob:|\/api\/bridge\/)/i.test(address)) return label;
  if (hasFailed) return isRemote ? <MarkdownLink target={address} label={label || address} /> : label;
  if (isRemote && !isWanted) {
    return (
      <button
        type="button"
        title={address}
        onClick={() => setIsWanted(true)}
        className="inline-flex max-w-full items-center gap-2 rounded-control border border-dashed border-line-strong px-3 py-2 text-control text-soft hover:border-faint hover:text-strong"
      >
        <ImageDown aria-hidden />
        <span className="truncate">Show “{label}” from {parseWebAddress(address)?.host ?? "the web"}</span>
      </button>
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
