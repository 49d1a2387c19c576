const pressed = "button, a, [role=menuitem]";

/**
 * One wish, one deed. The second click of a double click belongs to what the first one hit: where that has gone or offers
 * something else by now, it would delete the next row, press what lay below a dialog, or stop what has just begun. And
 * Enter, held down, would press again and again. While an input method is open, Enter and Escape are for the word in it,
 * and neither send nor close anything. Gives back what ends it.
 */
export function dropStrayPresses(): () => void {
  let hit: ReturnType<typeof controlOf> = null;
  const noteFirst = (event: MouseEvent) => {
    if (event.detail === 1) hit = controlOf(event);
  };
  const checkClick = (event: MouseEvent) => {
    const now = event.detail > 1 && hit ? controlOf(event) : null;
    if (!now || (now.control === hit?.control && now.name === hit.name) || now.control.closest("[data-quick-clicks]")) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const checkKey = (event: KeyboardEvent) => {
    // Some browsers tell so only by this code.
    const isForWord = event.isComposing || event.keyCode === 229;
    if (isForWord && (event.key === "Enter" || event.key === "Escape")) event.stopPropagation();
    if (event.repeat && event.key === "Enter" && event.target instanceof Element && event.target.matches(`${pressed}, input`)) event.preventDefault();
  };
  window.addEventListener("mousedown", noteFirst, true);
  window.addEventListener("click", checkClick, true);
  window.addEventListener("keydown", checkKey, true);
  return () => {
    window.removeEventListener("mousedown", noteFirst, true);
    window.removeEventListener("click", checkClick, true);
    window.removeEventListener("keydown", checkKey, true);
  };
}

function controlOf({ target }: MouseEvent) {
  const control = target instanceof Element ? target.closest(pressed) : null;
  return control && { control, name: control.getAttribute("aria-label") ?? control.textContent };
}
