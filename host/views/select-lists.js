// A list to choose from opens as a window of its own, and no picture of the page shows that. So while one
// is open, the page draws it itself.
{
  const sheet = new CSSStyleSheet();
  sheet.replaceSync("::picker(select) { appearance: base-select !important } select:open::picker-icon { display: none }");

  const draw = (select) => {
    const { offsetWidth, offsetHeight, style } = select;
    // The size and padding of now are pinned, as the base-select look would otherwise bring its
    // own.
    const wanted = {
      appearance: "base-select", "align-items": "center", "box-sizing": "border-box", "min-height": "0",
      padding: getComputedStyle(select).padding,
      width: `${offsetWidth}px`, height: `${offsetHeight}px`,
    };
    // Read before anything is overwritten, so that the page's inline values and priorities come
    // back; a property that wasn't set is removed again.
    const before = Object.keys(wanted).map((name) => [name, style.getPropertyValue(name), style.getPropertyPriority(name)]);
    for (const [name, value] of Object.entries(wanted)) style.setProperty(name, value, "important");
    // A sheet of the document doesn't reach into a shadow root, so the list's own root gets it.
    const root = select.getRootNode();
    root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet];

    const restoreOnceClosed = () => {
      // First asked a frame later, because the list isn't open yet while its event is handled. A
      // list taken out of the page counts as closed.
      if (select.isConnected && select.matches(":open")) return requestAnimationFrame(restoreOnceClosed);
      for (const property of before) style.setProperty(...property);
      root.adoptedStyleSheets = root.adoptedStyleSheets.filter((other) => other !== sheet);
    };
    requestAnimationFrame(restoreOnceClosed);
  };

  const drawList = (event) => {
    // At the window, event.target would be the shadow host, not the list inside.
    const [target] = event.composedPath();
    const isList = target instanceof HTMLSelectElement && !target.multiple && target.size <= 1;
    if (event.isTrusted && isList && !target.matches(":open")) draw(target);
  };
  if (CSS.supports("appearance", "base-select")) {
    addEventListener("mousedown", drawList, true);
    addEventListener("keydown", (event) => {
      if ([" ", "Enter", "F4"].includes(event.key) || (event.altKey && event.key.startsWith("Arrow"))) drawList(event);
    }, true);
  }
}
