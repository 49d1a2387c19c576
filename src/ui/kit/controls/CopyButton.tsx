import { Check, Copy } from "lucide-react";
import { IconButton } from "./IconButton.tsx";
import type { ButtonSize } from "./button-look.ts";
import { useCopyFeedback } from "./use-copy-feedback.ts";

interface CopyButtonProps {
  /** Called on the click, so that long texts aren't built for nothing. */
  getText: () => string;
  /** The same for programs that show more than plain text. */
  getHtml?: (() => string | undefined) | undefined;
  label?: string;
  size?: ButtonSize;
}

export function CopyButton({ getText, getHtml, label = "Copy", size }: CopyButtonProps) {
  const { hasCopied, copy } = useCopyFeedback();
  return (
    <IconButton
      icon={hasCopied ? Check : Copy}
      label={hasCopied ? "Copied" : label}
      size={size}
      onClick={() => void copy(getText(), getHtml?.())}
      className={hasCopied ? "text-done!" : undefined}
    />
  );
}
