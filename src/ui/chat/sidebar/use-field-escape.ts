import { useEffect, useEffectEvent, type RefObject } from "react";

/** Escape in the field is for the field, not for the sheet around it. Answers whether it was of any use there. */
export function useFieldEscape(field: RefObject<HTMLElement | null>, onEscape: () => boolean): void {
  const takeEscape = useEffectEvent(onEscape);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.isComposing || event.target !== field.current || !takeEscape()) return;
      event.preventDefault();
      event.stopPropagation();
    };
    // The sheet listens before the field does.
    addEventListener("keydown", onKeyDown, { capture: true });
    return () => removeEventListener("keydown", onKeyDown, { capture: true });
  }, [field]);
}
