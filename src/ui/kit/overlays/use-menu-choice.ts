import { useRef } from "react";

/**
 * Runs the chosen entry once the menu is gone and the focus is back on its button: a dialog that the
 * entry opens then knows where to return it.
 */
export function useMenuChoice() {
  const chosen = useRef<(() => void) | null>(null);
  return {
    choose: (action: () => void) => void (chosen.current = action),
    onCloseAutoFocus: () => {
      const action = chosen.current;
      chosen.current = null;
      if (action) setTimeout(action);
    },
  };
}
