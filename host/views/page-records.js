// Runs in the page's own world, before its scripts: tells the agent's world of errors, warnings and requests.
// Pages replace built-ins as they like, so everything that is used later is taken here.
if (window === top) {
  // keepPageRecords replaces this very text by a random name, so both places must change together.
  const eventName = "daravor-record";
  // Calls such as text.slice() would find whatever the page has put on the prototype by then;
  // going through apply avoids that lookup.
  const { apply } = Reflect;
  const { then } = Promise.prototype;
  const { dispatchEvent } = EventTarget.prototype;
  const { slice } = String.prototype;
  const [RecordEvent, toText, target] = [CustomEvent, String, document];
  const now = performance.now.bind(performance);
  const requests = new WeakMap();
  const [getRequest, setRequest] = [requests.get.bind(requests), requests.set.bind(requests)];

  const tell = (detail) => {
    try {
      apply(dispatchEvent, target, [new RecordEvent(eventName, { detail })]);
    } catch {
      // Whatever is wrong here must not become the page's trouble.
    }
  };
  const describe = (value) => {
    try {
      // String throws for some values, such as Object.create(null).
      return toText(value);
    } catch {
      return "(not readable)";
    }
  };
  const short = (text, length = 300) => apply(slice, text, [0, length]);
  const tellRequest = (request, outcome) => {
    const { method, url, startedAt } = request;
    // The outcome overrides the defaults: an answer brings status and ok and leaves the error
    // empty, a failure brings only its error and stays at status 0.
    tell({ kind: "network", method, url, status: 0, ok: false, error: "", ...outcome, durationMs: now() - startedAt });
  };

  for (const level of ["error", "warn"]) {
    // A proxy still looks like the browser's own function.
    console[level] = new Proxy(console[level], {
      apply(write, self, values) {
        let line = "";
        // Stops reading values once the line has 300 characters, so a call with very many values
        // costs little.
        for (let index = 0; index < values.length && line.length < 300; index++) line += `${index ? " " : ""}${short(describe(values[index]))}`;
        tell({ kind: "console", text: `[${level}] ${short(line)}` });
        return apply(write, self, values);
      },
    });
  }
  addEventListener("error", ({ message, filename, lineno }) => {
    // Gives a line such as "x is not defined (app.js:12)"; error events without a message are
    // passed over.
    if (message) tell({ kind: "exception", text: short(`${message}${filename ? ` (${filename}:${lineno})` : ""}`) });
  });
  addEventListener("unhandledrejection", ({ reason }) => tell({ kind: "exception", text: short(`Unhandled rejection: ${describe(reason)}`) }));

  window.fetch = new Proxy(fetch, {
    apply(send, self, values) {
      const [input, options] = values;
      // The input may be text, a URL (href) or a Request (url and method); a method in the options
      // wins, as it does in fetch itself.
      const request = {
        method: short(describe(options?.method ?? input?.method ?? "GET"), 10),
        url: short(describe(input?.url ?? input?.href ?? input), 400),
        startedAt: now(),
      };
      // The page gets this derived promise, so the handlers must hand on the same response and
      // throw the same error again.
      return apply(then, apply(send, self, values), [
        (response) => {
          tellRequest(request, { status: response.status, ok: response.ok });
          return response;
        },
        (error) => {
          tellRequest(request, { error: short(describe(error)) });
          throw error;
        },
      ]);
    },
  });

  const { prototype } = XMLHttpRequest;
  const { addEventListener: listen } = EventTarget.prototype;
  prototype.open = new Proxy(prototype.open, {
    apply(open, request, values) {
      const [method, url] = values;
      // Only noted here, since sending may come much later or not at all; opening the same object
      // again replaces the facts.
      setRequest(request, { method: short(describe(method), 10), url: short(toText(url), 400), startedAt: now() });
      return apply(open, request, values);
    },
  });
  prototype.send = new Proxy(prototype.send, {
    apply(send, request, values) {
      const facts = getRequest(request);
      if (facts) {
        facts.startedAt = now();
        // loadend follows success, error, abort and timeout alike. Status 404 gives ok false
        // without an error text, status 0 gives "No answer". With `once`, an object that is used
        // again doesn't report through its old listener.
        apply(listen, request, ["loadend", () => {
          const { status } = request;
          tellRequest(facts, { status, ok: status >= 200 && status < 400, error: status ? "" : "No answer" });
        }, { once: true }]);
      }
      return apply(send, request, values);
    },
  });
}
