/*
 * Shows a picture as a small button that opens the same address large in a dialog. The image has
 * no source in its markup: useSource sets it once the element is on the page, so that its load or
 * failure reaches the handlers here. Until it has loaded, the button asks for the full height of
 * the screen, which the greatest height in className cuts down.
 */
import { useRef, useState } from "react";
import { classes } from "../../../kit/classes.ts";
import { PictureDialog } from "./PictureDialog.tsx";
import { useSource } from "./use-source.ts";

interface PictureProps {
  address: string;
  title: string;
  onFail: () => void;
  /** Gives it its greatest height, which it has until it has come: nobody knows its own before. */
  className: string;
}

/** A picture that a click shows large. */
export function Picture({ address, title, onFail, className }: PictureProps) {
  const picture = useRef<HTMLImageElement>(null);
  useSource(picture, address);
  // Only ever goes to true, so a later change of address doesn't bring the tall placeholder back.
  const [hasCome, setHasCome] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        title={title}
        aria-label={`Enlarge ${title || "picture"}`}
        onClick={() => setIsOpen(true)}
        className={classes(
          "inline-flex max-w-full min-w-16 cursor-zoom-in items-center justify-center overflow-hidden rounded-control",
          "border border-line bg-raised align-top transition-colors hover:border-line-strong",
          !hasCome && "h-screen",
          className,
        )}
      >
        <img
          ref={picture}
          alt={title}
          loading="lazy"
          decoding="async"
          referrerPolicy="no-referrer"
          onLoad={() => setHasCome(true)}
          onError={onFail}
          className="max-h-[inherit] max-w-full object-contain"
        />
      </button>
      <PictureDialog address={address} title={title} isOpen={isOpen} onClose={() => setIsOpen(false)} />
    </>
  );
}
