// Gives how a page looks and where it leads. Texts stay where they are.
(() => {
  const mostElements = 5000;
  const mostLinks = 500;
  const elements = [];
  // Enters open shadow roots, which `querySelectorAll` leaves out, right after the element that
  // holds them. The limit holds for all levels together because they fill the same list.
  const collect = (root) => {
    for (const element of root.querySelectorAll("*")) {
      if (elements.length >= mostElements) return;
      elements.push(element);
      if (element.shadowRoot) collect(element.shadowRoot);
    }
  };
  collect(document);

  const asHex = (color) => {
    // `rgb(255, 0, 10)` becomes `#ff000a`. A colour with transparency doesn't match, leaves `blue`
    // undefined and is returned as it came.
    const [, red, green, blue] = /^rgb\((\d+), (\d+), (\d+)\)$/.exec(color) ?? [];
    return blue ? `#${[red, green, blue].map((part) => Number(part).toString(16).padStart(2, "0")).join("")}` : color;
  };
  const counts = { colors: new Map(), fonts: new Map(), fontSizes: new Map(), radii: new Map(), shadows: new Map(), spacings: new Map() };
  const count = (kind, value) => {
    // Values that stand for nothing set, such as `0px` or `rgba(0, 0, 0, 0)`, would otherwise lead
    // the counts.
    if (value && !/^(?:0px|none|normal|auto|rgba\(.*, 0\))$/.test(value)) counts[kind].set(value, (counts[kind].get(value) ?? 0) + 1);
  };
  for (const element of elements) {
    if (!element.checkVisibility()) continue;
    const style = getComputedStyle(element);
    count("colors", asHex(style.backgroundColor));
    // A border without width still has a computed colour, though nobody sees it.
    if (style.borderTopWidth !== "0px") count("colors", asHex(style.borderTopColor));
    count("radii", style.borderTopLeftRadius);
    count("shadows", style.boxShadow);
    for (const side of ["paddingTop", "paddingLeft", "marginTop", "rowGap"]) count("spacings", style[side]);
    // Wrappers inherit colour and font, so only an element with text directly in it counts for
    // these.
    if ([...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE && node.data.trim())) {
      count("colors", asHex(style.color));
      // `"Open Sans", Arial` becomes `Open Sans`: the first family, without its quotes.
      count("fonts", style.fontFamily.split(",")[0].replace(/[^\p{L}\p{N} .-]/gu, "").trim().slice(0, 40));
      count("fontSizes", style.fontSize);
    }
  }
  // Values with equal counts keep the order in which they were first seen, as sorting is stable.
  const mostFrequent = (values, most) => [...values].sort((one, other) => other[1] - one[1]).slice(0, most).map(([value]) => value);

  const links = elements.filter((element) => element.localName === "a" && element.origin === location.origin);
  // For apps that route by hash, a link to `#/orders` or `#!/orders` gives the path `/orders`; a
  // plain anchor like `#top` gives the path of its page.
  return {
    url: location.href,
    title: document.title.slice(0, 200),
    look: Object.fromEntries(Object.entries(counts).map(([kind, values]) => [kind, mostFrequent(values, kind === "colors" ? 24 : 12)])),
    links: links.slice(0, mostLinks).map((link) => ({
      path: /^#!?\//.test(link.hash) ? link.hash.replace(/^#!?/, "") : link.pathname,
      isInMenu: link.closest("nav, header, footer, [role=navigation], [role=menubar]") !== null,
    })),
  };
})()
