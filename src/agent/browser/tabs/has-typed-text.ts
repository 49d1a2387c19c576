/** Runs in the page: whether the cursor stands in a field, or a field holds something that the page did not put there. */
export function hasTypedText(): boolean {
  const noText = new Set(["button", "submit", "reset", "checkbox", "radio", "hidden"]);
  const focused = document.activeElement;
  const isField = focused !== null && (focused.matches("input, textarea") || (focused as HTMLElement).isContentEditable);
  if (isField && !noText.has((focused.getAttribute("type") || "text").toLowerCase())) return true;
  const fields = document.querySelectorAll<HTMLInputElement>("input, textarea");
  return [...fields].some(({ type, value, defaultValue }) => {
    return !["hidden", "submit", "button", "checkbox", "radio"].includes(type)
      && value.trim() !== "" && value.trim() !== defaultValue.trim();
  });
}
