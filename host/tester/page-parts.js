// What a page under test offers. `developerParts` are those that its development server has added.
globalThis.partsOfPage = (developerParts) => {
  const all = (selector, root = document) => {
    // querySelectorAll doesn't look into shadow trees, so each open one is searched by a further
    // call. Hosts among the developer parts are left out here already, because closest() in the
    // line below stops at the edge of a shadow tree.
    const inside = [...root.querySelectorAll("*")].filter((one) => one.shadowRoot && !one.matches(developerParts)).flatMap((one) => all(selector, one.shadowRoot));
    return [...root.querySelectorAll(selector), ...inside].filter((one) => !one.closest(developerParts));
  };
  const plain = (text) => (text ?? "").replace(/\s+/g, " ").trim();
  const isShown = (one) => one.checkVisibility({ visibilityProperty: true, opacityProperty: true }) && one.getBoundingClientRect().width > 0;
  const labelOf = (one) => {
    const [image] = one.querySelectorAll("img[alt], svg title");
    // The first of these that isn't empty names the part, visible text before attributes. A button
    // with nothing but a picture is thus named by the picture's alt text.
    return plain(one.innerText || one.getAttribute("aria-label") || one.title || one.value || image?.alt || image?.textContent || one.name || one.id).slice(0, 80);
  };

  const pressable = "button, input[type=button], input[type=submit], input[type=image], [role=button], [role=menuitem], [role=switch], [role=tab], summary";
  const leadsOn = (one) => one.closest("a[href]")?.getAttribute("href") ?? null;
  // A button in a form has the type "submit" unless it states another, so a plain button element
  // sends its form. Such buttons are left out of buttons() and are pressed as part of their form.
  const sends = (one) => one.form && /^(?:submit|image)$/.test(one.type);
  /** Without a role, only its cursor tells that something can be pressed. */
  const isHand = (one) => getComputedStyle(one).cursor === "pointer" && getComputedStyle(one.parentElement ?? one).cursor !== "pointer"
    && !one.closest(`a[href], label, select, input, ${pressable}`) && !one.querySelector(`a[href], input, ${pressable}`);
  const buttons = () => {
    const found = [...all(pressable), ...all("div, li, span, td, img, svg").filter(isHand)];
    return found.filter((one) => isShown(one) && !one.disabled && one.ariaDisabled !== "true" && leadsOn(one) === null && !sends(one));
  };
  // Without an action, getAttribute gives null, which doesn't look like a mail address, so the
  // form stays. It needs at least one field besides hidden ones and buttons.
  const forms = () => all("form").filter((form) => isShown(form) && !/^mailto:/i.test(form.getAttribute("action")) && [...form.elements].some((field) => !/^(?:hidden|submit|button|image|reset|fieldset)$/.test(field.type)));
  const named = (found, kind, label) => {
    // Counts equal names, so that two buttons "Add" get the keys "button Add 1" and "button Add
    // 2". Since find() reads the parts anew, a key also fits an element that the page has drawn
    // again, as long as label and order stay the same.
    const seen = new Map();
    return found.map((one) => {
      const name = `${kind} ${label(one)}`;
      const times = (seen.get(name) ?? 0) + 1;
      seen.set(name, times);
      return { one, kind, label: label(one), key: `${name} ${times}` };
    });
  };
  const sender = (form) => [...form.elements].find((one) => sends(one) && isShown(one));
  const labelOfForm = (form) => labelOf(sender(form) ?? form) || "form";
  const parts = () => [...named(buttons(), "button", labelOf), ...named(forms(), "form", labelOfForm)];
  const find = (key) => parts().find((part) => part.key === key)?.one;

  // The elements of a form also include fields that stand elsewhere and name it by their form
  // attribute. Any other root is searched for fields without a form.
  const fieldsOf = (root) => [...(root.elements ?? all("input, select, textarea", root).filter((field) => !field.form))]
    .filter((field) => field.matches("input, select, textarea") && !field.disabled && !field.readOnly && isShown(field));
  /** Beside a button that belongs to no form. */
  const looseFields = (button) => {
    // Climbs from the button's parent through at most four elements and stops at the first that
    // holds usable fields. The nearest ones win over those further out.
    for (let place = button.parentElement, steps = 0; place && steps < 4; place = place.parentElement, steps += 1) {
      const fields = fieldsOf({ elements: [...place.querySelectorAll("input, select, textarea")].filter((field) => !field.form) });
      if (fields.length > 0) return fields;
    }
    return [];
  };
  const two = (number) => String(number).padStart(2, "0");
  const soon = () => {
    const day = new Date(Date.now() + 7 * 86_400_000);
    return `${day.getFullYear()}-${two(day.getMonth() + 1)}-${two(day.getDate())}`;
  };
  /** Fixed in length, so that none is the beginning of another. */
  const lettersFor = (number) => [17_576, 676, 26, 1].map((place) => String.fromCharCode(97 + (Math.floor(number / place) % 26))).join("");
  const made = {
    email: () => "vyra-qa@example.com", tel: (_field, number) => `+1 202 555 01${two(number % 100)}`, url: () => "https://example.com/", password: () => "Vyra-QA-2026!",
    // The lowest number allowed, else 1 or the highest if that is less: min "5" gives "5", max "0"
    // gives "0", and no limits give "1".
    number: ({ min, max }) => String(min !== "" ? min : max !== "" ? Math.min(1, max) : 1), date: ({ min }) => min || soon(), month: () => soon().slice(0, 7),
    "datetime-local": () => `${soon()}T10:00`, time: () => "10:00",
  };
  const write = (field, value) => {
    const type = field instanceof HTMLTextAreaElement ? HTMLTextAreaElement : field instanceof HTMLSelectElement ? HTMLSelectElement : HTMLInputElement;
    // Frameworks such as React put a value property of their own on a field to notice changes. The
    // prototype's setter goes past it, so that the input event below counts as one. Each kind of
    // field needs the setter of its own class, as another's would throw.
    Object.getOwnPropertyDescriptor(type.prototype, "value").set.call(field, value);
    for (const name of ["input", "change"]) field.dispatchEvent(new Event(name, { bubbles: true, composed: true }));
  };
  /** What it writes into texts stands nowhere else, so that it can be found again. */
  const fill = (field, number) => {
    if (/^(?:file|range|color|submit|button|reset|image|hidden|search)$/.test(field.type) && field.type !== "search") return;
    if (field.type === "checkbox" || field.type === "radio") {
      // A checkbox is ticked if the form requires it. Radio buttons of one name share the value of
      // the chosen one, so once the first of a group is clicked, the others are left alone.
      const isOpen = field.type === "checkbox" ? field.required && !field.checked : !field.form?.elements[field.name]?.value;
      if (isOpen) field.click();
    } else if (field instanceof HTMLSelectElement) {
      // Passes over a first option such as "Please choose", whose value is empty.
      const choice = [...field.options].find((option) => option.value && !option.disabled);
      if (!field.value && choice) write(field, choice.value);
    } else if (!field.value) {
      // Number 31 becomes "Vyra QA aabf", as 31 is 1 × 26 + 5. A maxLength of 10 cuts that to
      // "Vyra QA aa", and a minLength of 15 adds three dots. Without such limits both are -1,
      // which changes nothing. Values from the table above are neither cut nor filled up.
      write(field, made[field.type]?.(field, number) ?? `Vyra QA ${lettersFor(number)}`.slice(0, field.maxLength > 0 ? field.maxLength : undefined).padEnd(field.minLength, "."));
      // Some take only an amount or a number.
      if (!field.value) write(field, "12");
    }
  };
  const middle = (one) => {
    // Scrolls without animation, so that the place measured next is the final one.
    one.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
    const { x, y, width, height } = one.getBoundingClientRect();
    const [left, top] = [x + width / 2, y + height / 2];
    // The document would name the host of a shadow tree instead of what lies inside, so the
    // element's own root is asked. An icon within a button is accepted, and so is an element
    // around it; a banner on top gives null.
    const above = (one.getRootNode().elementFromPoint ? one.getRootNode() : document).elementFromPoint(left, top);
    return above && (one.contains(above) || above.contains(one)) ? { x: left, y: top } : null;
  };

  const links = () => {
    const found = all("a[href]").filter((link) => link.href.startsWith(location.origin) && !link.hasAttribute("download"));
    // "/teas/3" and "/tea?id=3" are of a kind with "/teas/4" and "/tea?id=4".
    const kindOf = (link) => (link.search ? link.pathname : link.pathname.replace(/[^/]*\/?$/, ""));
    return found.map((link) => {
      // Its card or row: as much around it as holds no other link of its kind.
      const isAlone = (place) => ![...place.querySelectorAll("a[href]")].some((other) => other.href !== link.href && kindOf(other) === kindOf(link));
      let about = link;
      // Climbs while the next element around holds no rival link. In a list of articles with one
      // link each, it stops at the article, because the list holds the others. A picture and a
      // title that lead to the same address don't part their card.
      while (about.parentElement && about.parentElement !== document.body && isAlone(about.parentElement)) about = about.parentElement;
      const names = [link, ...about.querySelectorAll("h2, h3, h4, h5, h6, strong, b, dt, th")].map((one) => plain(one.innerText)).filter(Boolean);
      return { path: link.pathname + link.search, label: labelOf(link), about: plain(about.innerText).slice(0, 400), names, isShown: isShown(link) };
    });
  };
  const kept = () => {
    try {
      // Reading storage throws where the browser denies it to the page; that counts as nothing
      // kept.
      return JSON.stringify([{ ...localStorage }, { ...sessionStorage }, document.cookie]);
    } catch {
      return "";
    }
  };

  /** Of these, nobody can see what a press changes. */
  const unseen = "canvas, iframe, video, audio, object, embed";
  // A tab that is already selected may rightly do nothing when pressed, so isStill doesn't judge
  // these.
  const inForce = "[aria-pressed=true], [aria-selected=true], [aria-checked=true], [aria-current], [popovertarget], [commandfor]";
  const watch = () => {
    // This state lies on globalThis, not in the closure, so that another call of partsOfPage still
    // finds what was noted. Each watch starts it afresh.
    globalThis.stirs = 0;
    globalThis.attributes = new Map();
    const note = () => void (globalThis.stirs += 1);
    const noteChanges = (changes) => {
      for (const { type, target, attributeName: name, oldValue } of changes) {
        // Keeps just the first old value of each attribute. A class that goes from "a" to "b" and
        // back to "a" is compared with "a" in isStill and counts as unchanged.
        const known = globalThis.attributes.get(target) ?? new Map();
        if (type !== "attributes") note();
        else if (!known.has(name)) globalThis.attributes.set(target, known.set(name, oldValue));
      }
    };
    globalThis.watcher?.disconnect();
    globalThis.watcher = new MutationObserver(noteChanges);
    // An observer doesn't see into shadow trees, so each open root that exists now is observed by
    // itself.
    const roots = [document, ...all("*").flatMap((one) => one.shadowRoot ?? [])];
    for (const root of roots) globalThis.watcher.observe(root, { subtree: true, childList: true, attributes: true, attributeOldValue: true, characterData: true });
    // Listens in the capture phase, because toggle doesn't bubble up to the document. As note is a
    // new function in each watch, listening twice would count an event twice.
    if (!globalThis.isListening) for (const name of ["vyra-trial-act", "toggle", "fullscreenchange"]) document.addEventListener(name, note, true);
    globalThis.isListening = true;
  };

  return {
    read: () => ({
      path: location.pathname + location.search, title: document.title, text: plain(document.body?.innerText), kept: kept(),
      fields: all("input, select, textarea").map((field) => (field.checked ? "✓" : field.value)).join("\n"),
      headings: all("h1").map((one) => plain(one.innerText)).filter(Boolean),
      links: links(), parts: parts().map(({ kind, key, label }) => ({ kind, key, label })),
      asksForPassword: all("input[type=password]").some(isShown),
    }),
    /** Fills in what belongs to it, and gives the place to press; null for what is covered. */
    prepare: (key, turn) => {
      const one = find(key);
      if (!one) return null;
      const isForm = one instanceof HTMLFormElement;
      // Thirty numbers for each turn keep the texts of different turns apart: field 2 of turn 1
      // gets 32, field 2 of turn 2 gets 62.
      for (const [index, field] of (isForm ? fieldsOf(one) : looseFields(one)).entries()) fill(field, turn * 30 + index);
      const target = isForm ? sender(one) : one;
      // Null as a whole means that the part is gone. A null place means that it is there but can't
      // be clicked, or that its form shows no button to send it.
      return { isThere: true, place: target ? middle(target) : null };
    },
    /** The fields of a form that don't take what was typed, and those that want something else. */
    judge: (key) => {
      const form = find(key);
      // The key of a button leads to empty lists. A text field that is empty at this point, after
      // prepare has filled it, hasn't kept what was typed.
      const fields = form instanceof HTMLFormElement ? fieldsOf(form) : [];
      const name = (field) => field.name || field.placeholder || field.id || field.type;
      const isText = (field) => /^(?:text|email|tel|url|password|textarea|search|number)$/.test(field.type);
      return {
        isDeaf: fields.filter((field) => isText(field) && !field.value).map(name),
        isPicky: fields.filter((field) => !field.checkValidity()).map(name),
        written: fields.filter((field) => /^(?:text|tel|textarea)$/.test(field.type) && !/\bcc-/.test(field.autocomplete)).map((field) => ({ name: name(field), value: field.value, isNumber: field.type === "tel" })),
      };
    },
    /** From now on, it is noted whether anything changes. */
    watch,
    /** Whether a button that should do something has changed nothing at all. */
    isStill: (key) => {
      const one = find(key);
      // Some write the same value anew.
      const isSame = ([target, known]) => [...known].every(([name, before]) => target.getAttribute(name) === before);
      // Needs a watch before the press. Still means no noted change, attributes back at their
      // first values, and nothing on the page whose changes would go unseen. If the button is
      // gone, Boolean(undefined) ends the chain before one is used again.
      return globalThis.stirs === 0 && [...globalThis.attributes].every(isSame) && Boolean(one?.matches(pressable)) && !one.matches(inForce) && all(unseen).length === 0;
    },
    /** The buttons beside it: it may only take back what they do. */
    neighbours: (key) => {
      const all = parts();
      const one = all.find((part) => part.key === key)?.one;
      // Beside it means under the same parent. Three are enough for the caller, and a button that
      // is gone has none.
      return all.filter((part) => part.kind === "button" && part.one !== one && part.one.parentElement === one?.parentElement).slice(0, 3).map(({ kind, key, label }) => ({ kind, key, label }));
    },
    /** Where a click can't reach it. */
    press: (key) => {
      const one = find(key);
      // Unlike submit(), requestSubmit checks the fields and fires the submit event, so the page's
      // own handlers run. Without a visible sender it gets undefined, and the form is sent without
      // a button.
      if (one instanceof HTMLFormElement) one.requestSubmit(sender(one));
      else one?.click();
    },
  };
};
