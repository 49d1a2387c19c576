import { useMomentarySign } from "../hooks/use-momentary-sign.ts";
import { showToast } from "../overlays/show-toast.ts";

/** Copies text and says for a moment that it did. */
export function useCopyFeedback() {
  const { isShown, show } = useMomentarySign(1800);

  async function copy(text: string): Promise<void> {
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      showToast("The browser did not allow copying. Select the text and press Ctrl C.", { tone: "failed" });
      return;
    }
    show();
  }

  return { hasCopied: isShown, copy };
}
