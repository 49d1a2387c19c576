import { useMomentarySign } from "../hooks/use-momentary-sign.ts";
import { showToast } from "../overlays/show-toast.ts";

/** Copies text and says for a moment that it did. */
export function useCopyFeedback() {
  const { isShown, show } = useMomentarySign(1800);

  /** `html` is for programs that show more than plain text. */
  async function copy(text: string, html = ""): Promise<void> {
    try {
      await (html ? writeBoth(text, html) : navigator.clipboard.writeText(text));
    } catch {
      showToast("The browser did not allow copying. Select the text and press Ctrl C.", { tone: "failed" });
      return;
    }
    show();
  }

  return { hasCopied: isShown, copy };
}

function writeBoth(text: string, html: string): Promise<void> {
  if (typeof ClipboardItem === "undefined") return navigator.clipboard.writeText(text);
  const as = (type: string, content: string) => ({ [type]: new Blob([content], { type }) });
  return navigator.clipboard.write([new ClipboardItem({ ...as("text/plain", text), ...as("text/html", html) })]);
}
