import { copyText } from "#platform/copy-text.ts";
import { useMomentarySign } from "../hooks/use-momentary-sign.ts";
import { showToast } from "../overlays/show-toast.ts";

/** Copies text and says for a moment that it did. */
export function useCopyFeedback() {
  const { isShown, show } = useMomentarySign(1800);

  /** `html` is for programs that show more than plain text. */
  async function copy(text: string, html = ""): Promise<void> {
    try {
      await copyText(text, html);
    } catch {
      showToast("The browser did not allow copying. Select the text, and copy it from there.", { tone: "failed" });
      return;
    }
    show();
  }

  return { hasCopied: isShown, copy };
}
