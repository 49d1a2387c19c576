import { ImageDown, type LucideIcon } from "lucide-react";
import { createContext, useContext, type ReactNode } from "react";
import { classes } from "../../kit/classes.ts";

/** Whether media stands in the middle of a sentence: there a card is as low as the text. */
export const InTextContext = createContext(false);

interface MediaCardProps {
  icon: LucideIcon;
  /** In place of the icon. */
  thumbnail?: string;
  title: string;
  note: ReactNode;
  /** What a card in a sentence says, where the words before it name the thing already. */
  labelInText?: string;
  /** The whole card is then a button. */
  onOpen?: () => void;
  /** Buttons at the right, of a card that is none itself. */
  children?: ReactNode;
}

/** A file or a player in one line. It is made of nothing but spans, for it also stands in paragraphs. */
export function MediaCard({ icon: Icon, thumbnail, title, note, labelInText, onOpen, children }: MediaCardProps) {
  const isInText = useContext(InTextContext);
  const look = classes(
    "inline-flex min-w-0 items-center border border-line text-left text-control",
    isInText
      ? "ml-1 max-w-full gap-1 rounded-inner bg-raised px-1.5 align-bottom"
      : "h-11 max-w-80 gap-2.5 rounded-control bg-hover px-1 align-top",
    onOpen && "transition-colors hover:border-line-strong hover:bg-press",
  );
  const content = isInText ? (
    <>
      <Icon aria-hidden className="size-3.5 text-soft" />
      <span className="truncate">
        {labelInText ?? title} {!labelInText && <span className="text-soft">{note}</span>}
      </span>
    </>
  ) : (
    <>
      {thumbnail ? (
        <img src={thumbnail} alt="" className="size-9 shrink-0 rounded-inner object-cover" />
      ) : (
        <span className="flex size-9 shrink-0 items-center justify-center rounded-inner bg-press text-soft">
          <Icon aria-hidden />
        </span>
      )}
      <span className="min-w-0 flex-1 pr-1.5 leading-4">
        <span className="block truncate">{title}</span>
        <span className="block truncate text-label text-soft">{note}</span>
      </span>
      {children}
    </>
  );
  if (!onOpen) {
    return (
      <span title={title} className={look}>
        {content}
      </span>
    );
  }
  const name = isInText && labelInText ? `${labelInText}: ${title}` : undefined;
  return (
    <button type="button" title={title} aria-label={name} onClick={onOpen} className={look}>
      {content}
    </button>
  );
}

interface HeldMediaProps {
  title: string;
  host: string;
  /** Its link stands right before it, and names it. */
  isLinked?: boolean;
  onLoad: () => void;
}

/** Stands for media that waits for the owner's word. */
export function HeldMedia({ title, host, isLinked, onLoad }: HeldMediaProps) {
  const note = `Load from ${host}`;
  return <MediaCard icon={ImageDown} title={title || "Media"} note={note} labelInText={isLinked ? note : undefined} onOpen={onLoad} />;
}
