import { useEffect, useRef, useState } from "react";
import { showToast } from "../overlays/show-toast.ts";

/** Copies text and says for a moment that it did. */
export function useCopyFeedback() {
  const [hasCopied, setHasCopied] = useState(false);
  const timer = useRef<number>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  async function copy(text: string): Promise<void> {
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      showToast("The browser did not allow copying. Select the text and press Ctrl C.", { tone: "failed" });
      return;
    }
    setHasCopied(true);
    clearTimeout(timer.current);
    timer.current = window.setTimeout(() => setHasCopied(false), 1800);
  }

  return { hasCopied, copy };
}
