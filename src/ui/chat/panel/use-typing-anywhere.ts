import { useEffect } from "react";
import { focusComposer } from "../composer/focus-composer.ts";

/** What the owner types or pastes with the focus on nothing, or on the messages, goes into the text field. */
export function useTypingAnywhere(): void {
  useEffect(() => {
    const onKeyDown = ({ target, key, ctrlKey, metaKey, altKey, defaultPrevented }: KeyboardEvent) => {
      if (defaultPrevented || altKey || !(target instanceof Element) || !target.matches("body, main [role='region']")) return;
      const isCommand = ctrlKey || metaKey;
      // The space bar scrolls.
      const isText = key.length === 1 && key !== " ";
      if (isCommand ? key === "v" : isText) focusComposer();
    };
    addEventListener("keydown", onKeyDown);
    return () => removeEventListener("keydown", onKeyDown);
  }, []);
}
