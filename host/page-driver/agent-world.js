// Runs in every document, in a world of its own: the page can neither see nor change what stands here.
// The browser may run it twice in one document, and a new window may hand its world on to its next document.
if (globalThis.daravorWatchedDocument !== document) {
  globalThis.daravorWatchedDocument = document;
  const tell = (message) => daravorReport(JSON.stringify(message));

  const selectedTextIn = (view) => {
    let active = view.document.activeElement;
    while (active?.shadowRoot?.activeElement) active = active.shadowRoot.activeElement;
    if (active?.contentDocument) return selectedTextIn(active.contentWindow);
    return active?.type === "password" ? "" : view.getSelection()?.toString() ?? "";
  };
  globalThis.daravorSelectedText = () => selectedTextIn(window);

  const watchClosedParts = () => {
    const closedRoots = new WeakMap();
    const asked = new WeakSet();
    const { get: readOpenRoot } = Object.getOwnPropertyDescriptor(Element.prototype, "shadowRoot");
    // The page has prototypes of its own, and sees nothing of this.
    Object.defineProperty(Element.prototype, "shadowRoot", {
      configurable: true,
      get() { return readOpenRoot.call(this) ?? closedRoots.get(this) ?? null; },
    });
    /** Answers whether the host has found any that were closed. */
    globalThis.daravorOpenParts = (elements) => new Promise((resolve) => {
      globalThis.daravorAskedParts = elements.filter((element) => !asked.has(element)).slice(0, 300);
      for (const element of daravorAskedParts) asked.add(element);
      globalThis.daravorTakeRoots = (roots) => {
        for (const root of roots) closedRoots.set(root.host, root);
        resolve(roots.length > 0);
      };
      if (daravorAskedParts.length > 0) daravorAskForRoots("");
      else resolve(false);
    });
  };

  /** Calls back only for what really happened: pages can make events too. */
  const onTrusted = (type, listener, { capture = true, target = window } = {}) => {
    const hear = (event) => event.isTrusted && listener(event);
    const listen = () => target.addEventListener(type, hear, { passive: true, capture });
    listen();
    // A page that writes itself anew with document.open() takes all listeners away.
    new MutationObserver(listen).observe(document, { childList: true });
  };

  const watchTitle = () => {
    const restMs = 50;
    let lastTitle;
    let toldAt = -restMs;
    let nextLook;
    const observer = new MutationObserver(() => look());
    const look = () => {
      const { documentElement, head, title } = document;
      // Only these few places: watching the whole document would slow down pages that change much.
      for (const place of [document, documentElement, head]) if (place) observer.observe(place, { childList: true });
      const element = document.querySelector("title");
      if (element) observer.observe(element, { childList: true, characterData: true, subtree: true });
      // The title of the document before stays until this one has had time to give its own.
      if (title === lastTitle || (!title && document.readyState === "loading")) return;
      // Some pages change their title thousands of times a second, or give it millions of characters.
      clearTimeout(nextLook);
      const now = performance.now();
      if (now < toldAt + restMs) return void (nextLook = setTimeout(look, restMs));
      lastTitle = title;
      // A new window has no title at first, and its page may come at once.
      if (title) toldAt = now;
      tell({ type: "title", title: title.slice(0, 4096) });
    };
    look();
    addEventListener("DOMContentLoaded", look);
  };

  const watchCopying = () => {
    for (const type of ["copy", "cut"]) {
      // After the page's own listeners, which may copy something else than what is selected.
      onTrusted(type, (event) => {
        const text = event.clipboardData.getData("text/plain") || (event.defaultPrevented ? "" : daravorSelectedText());
        if (text) tell({ type: "copied", text });
      }, { capture: false });
    }
    // The only sign of pages that write to the clipboard by themselves. It doesn't say what they wrote.
    if (window !== top || !("onclipboardchange" in (navigator.clipboard ?? {}))) return;
    let isUsed = false;
    for (const type of ["mouseup", "keyup"]) onTrusted(type, () => { isUsed = true; });
    onTrusted("clipboardchange", () => {
      // The first press brings up what other pages copied before.
      if (isUsed && navigator.userActivation.isActive) tell({ type: "clipboard-changed" });
    }, { target: navigator.clipboard });
  };

  const cursorAt = (element) => {
    const { cursor, userSelect } = getComputedStyle(element);
    // A picture may stand before the keyword that every cursor ends with.
    const keyword = cursor.split(",").at(-1).trim();
    if (keyword !== "auto") return keyword;
    const hasText = element.childNodes.values().some((node) => node.nodeType === Node.TEXT_NODE && node.data.trim());
    return element.isContentEditable || (hasText && userSelect !== "none") ? "text" : "default";
  };

  const watchPointer = () => {
    let pointed = null;
    const tellCursor = () => {
      const element = pointed;
      pointed = null;
      if (element instanceof Element) tell({ type: "cursor", cursor: cursorAt(element) });
    };
    onTrusted("mousemove", (event) => {
      if (!pointed) requestAnimationFrame(tellCursor);
      pointed = event.composedPath()[0];
    });
  };

  const watchContextMenu = () => {
    // Of a form's own properties, those that a field is named after are hidden.
    const matches = (element, selector) => Element.prototype.matches.call(element, selector);
    onTrusted("contextmenu", (event) => {
      const path = event.composedPath().filter((node) => node instanceof Element);
      // Later, when the page had its chance to show a menu of its own.
      setTimeout(() => {
        if (event.defaultPrevented) return;
        const link = path.find((element) => matches(element, "a[href]"));
        tell({
          type: "context-menu",
          linkUrl: link ? URL.parse(link.getAttribute("href"), document.baseURI)?.href ?? "" : "",
          selectedText: daravorSelectedText(),
          isEditable: path.length > 0 && matches(path[0], ":read-write"),
        });
      });
    });
  };

  const watchSearching = () => {
    onTrusted("keydown", (event) => {
      if (event.code !== "KeyF" || !(event.ctrlKey || event.metaKey) || event.altKey || event.shiftKey) return;
      // Later, when the page had its chance to search by itself.
      setTimeout(() => event.defaultPrevented || tell({ type: "find" }));
    });
  };

  /** The browser would open a dropped file in place of a page that has no use for it. */
  const keepFilesOut = () => {
    for (const type of ["dragover", "drop"]) {
      addEventListener(type, (event) => {
        const isTaken = event.defaultPrevented || event.composedPath()[0].type === "file";
        if (!isTaken && event.dataTransfer?.types.includes("Files")) event.preventDefault();
      });
    }
  };

  /** Who holds a button down gets no click from it when the page draws it anew meanwhile, and presses once more. */
  const watchPresses = () => {
    const lookOf = ({ localName, attributes, firstChild }) =>
      [localName, ...Array.from(attributes ?? [], ({ name, value }) => `${name}=${value}`), firstChild?.nodeValue].join();
    let pressed;
    let look = "";
    onTrusted("mousedown", (event) => {
      [pressed] = event.composedPath();
      look = lookOf(pressed);
    });
    onTrusted("mouseup", (event) => {
      // What looks otherwise now has answered the press already.
      if (pressed?.isConnected === false && lookOf(event.composedPath()[0]) === look) tell({ type: "press-lost" });
    });
  };

  watchClosedParts();
  watchPresses();
  if (window === top) watchTitle();
  watchCopying();
  watchPointer();
  watchContextMenu();
  watchSearching();
  keepFilesOut();
}
