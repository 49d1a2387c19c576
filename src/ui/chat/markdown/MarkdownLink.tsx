/*
 * Draws links as chips for local files and as web links for the rest. `readLocalFileLink` decides
 * between the two, and hooks from the context may add cards or media and take over the opening. A
 * labelled web link also tells its site when `siteBehind` finds that the words don't make it
 * plain. A bare address needs no such hint, as it is its own label.
 */
import { FileCode, FileText } from "lucide-react";
import { useContext, type ReactNode } from "react";
import { siteNamed } from "#common/net/address.ts";
import { plainLine } from "#common/text/plain-line.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { readLocalFileLink, type LocalFileLink } from "./local-file-link.ts";
import { MarkdownHooksContext } from "./markdown-hooks.ts";

interface MarkdownLinkProps {
  /** One that `readInlineTokens` lets through. */
  target: string;
  /**
   * The words behind `children`: they are compared with the target and handed to the hooks, which
   * can't read them from drawn nodes.
   */
  label: string;
  /** The label as it is drawn. */
  children: ReactNode;
}

export function MarkdownLink({ target, label, children }: MarkdownLinkProps) {
  const { renderMarkdownDocCard, renderInlineMediaLink } = useContext(MarkdownHooksContext);
  const file = readLocalFileLink(target);
  // The chip stays whatever the hooks add. A markdown file without a hook for cards falls back to
  // the one for media.
  if (file) {
    return (
      <>
        <FileChip file={file} label={children} />
        {file.isMarkdown && renderMarkdownDocCard
          ? renderMarkdownDocCard(target, label)
          : renderInlineMediaLink?.(target, label)}
      </>
    );
  }
  const otherSite = siteBehind(label, target);
  return (
    <>
      <WebLink address={target} label={children} />
      {otherSite && <span className="text-soft">{` (${otherSite})`}</span>}
      <a
        href={target}
        target="_blank"
        rel="noopener noreferrer"
        title={`Open externally: ${target}`}
        aria-label={`Open externally: ${plainLine(label)}`}
        // Drawn by the style: it costs little in a text full of links, and isn't copied with it.
        className="ml-0.5 rounded-inner text-control text-soft after:content-['↗'/''] hover:text-strong"
      />
      {renderInlineMediaLink?.(target, label)}
    </>
  );
}

/**
 * Without "http" the last part of the name must be letters, two or more: "bank.com/login" is an
 * address, "2.1.0" is not.
 */
const webAddress = /^(?:https?:\/\/\S+|(?:[\p{L}\d-]+\.)+\p{L}{2,}(?:[/:?#]\S*)?)$/iu;
/**
 * "README.md" has the form of an address too, so such names are taken out. One with a slash, as in
 * "bank.com/a.md", still counts as an address.
 */
const fileName = /^[^/:?#]+\.(?:[cm]?[jt]sx?|md|txt|py|rb|rs|go|sh|java|php|sql|json|ya?ml|toml|html?|css|csv|pdf|docx?|xlsx?|png|jpe?g|svg|zip)$/i;

/** Where a link leads whose text names another site, or that carries more than the name of a page; "" for any other. */
function siteBehind(label: string, target: string): string {
  const site = siteNamed(target);
  // Signs around a word would spoil both patterns: "tea.test." has to become "tea.test".
  const words = plainLine(label).split(/\s+/).map((word) => word.replace(/^[("'“„]+|[)"'”.,:;!?]+$/g, ""));
  const named = words.filter((word) => webAddress.test(word) && !fileName.test(word)).map(siteNamed).filter(Boolean);
  // Either may be a part of the other: "bank.com" fits "login.bank.com". The dot in front matters,
  // or "mybank.com" would pass for "bank.com".
  const isSame = (other: string) => other === site || other.endsWith(`.${site}`) || site.endsWith(`.${other}`);
  // One named site that doesn't fit is enough to tell the real one. What the address carries
  // counts just where the words name no site.
  return named.length > 0 ? (named.every(isSame) ? "" : site) : carriesMore(target) ? site : "";
}

/** "/go?code=4719" may tell its site what only the owner knows. */
function carriesMore(address: string): boolean {
  // An address that can't be parsed gives null, and then counts as carrying nothing.
  const { pathname = "", search = "", hash = "" } = URL.parse(address) ?? {};
  // A query always counts, a fragment with "/" or "=" in it, and a path with three digits in a
  // row: "#prices" passes unnoticed, "/read/4719" doesn't.
  return search !== "" || /[/=]/.test(hash) || /\d{3}/.test(pathname);
}

export function BareAddress({ address }: { address: string }) {
  const { renderMarkdownDocCard, renderInlineMediaLink } = useContext(MarkdownHooksContext);
  const file = readLocalFileLink(address);
  // "docs/plan.md" gives "plan.md". An address that ends in a slash gives "", which is why the
  // uses below have a fallback.
  const name = address.split("/").at(-1);
  // Here the card stands alone, without the chip that a labelled link keeps.
  if (file?.isMarkdown && renderMarkdownDocCard) return renderMarkdownDocCard(address, name || "Document.md");
  return (
    <>
      {file ? <FileChip file={file} label={name || address} /> : <WebLink address={address} label={address} />}
      {renderInlineMediaLink?.(address, name || address)}
    </>
  );
}

export function WebLink({ address, label }: { address: string; label: ReactNode }) {
  // The hook gets the click as well as the address; without a hook the browser follows the link as
  // usual.
  const { onOpenWebUrl } = useContext(MarkdownHooksContext);
  return (
    <a
      href={address}
      // In its own window it would take the studio's place.
      target="_blank"
      rel="noopener noreferrer"
      title={address}
      onClick={(event) => onOpenWebUrl?.(address, event)}
      className="rounded-inner text-running underline decoration-running/40 underline-offset-3 hover:decoration-running"
    >
      {label}
    </a>
  );
}

function FileChip({ file: { path, line, isMarkdown }, label }: { file: LocalFileLink; label: ReactNode }) {
  const { onOpenLocalFile } = useContext(MarkdownHooksContext);
  const Icon = isMarkdown ? FileText : FileCode;
  // Without a hook the file is asked for by a window event; `line` stays undefined where the link
  // names none.
  const open = onOpenLocalFile ?? ((at: string, on?: number) => sendWindowEvent("daravor-open-studio-file", { path: at, line: on }));
  return (
    <button
      type="button"
      title={path}
      onClick={() => open(path, line)}
      className="inline-flex max-w-full items-center gap-1 rounded-inner border border-line bg-raised px-1.5 align-bottom text-control hover:border-line-strong hover:bg-hover"
    >
      <Icon aria-hidden className="size-3.5 text-soft" />
      <span className="truncate">{label}</span>
      {line !== undefined && <span className="text-soft">:{line}</span>}
    </button>
  );
}
