// Runs in every document, before the page's own scripts and in their world: no request leaves with a call to another browser, so each thing that
// could tell somebody something waits here for the host's yes. All of this is taken now, as the page may put something else in its place, and
// the host puts a sign of its own in, which is known to nobody there.
/* global holdClosings */
(() => {
  const sign = "daravor-sign";
  // Nobody could hold what leaves by these, and sites do without them: many a browser has none.
  delete globalThis.WebTransport;
  delete globalThis.PaymentRequest;
  delete globalThis.ServiceWorkerRegistration?.prototype.backgroundFetch;
  const { RTCPeerConnection: Call, RTCDataChannel: Channel, CredentialsContainer: Credentials, ServiceWorkerContainer: Workers, CustomEvent, DOMException, Promise, Proxy, ArrayBuffer, Uint8Array: Bytes } = globalThis;
  const { apply, construct } = Reflect;
  const { defineProperty, getOwnPropertyDescriptor } = Object;
  /** The trap inherits nothing that the page puts into every object. */
  const replace = (owner, name, call) => {
    const property = getOwnPropertyDescriptor(owner, name);
    if (property) defineProperty(owner, name, { __proto__: null, ...property, value: new Proxy(property.value, { __proto__: null, apply: call }) });
  };

  // The browser itself asks the site that is named there, whatever the page has made of its name. A passkey needs none but the page's own.
  const { hostname } = location;
  const { endsWith } = String.prototype;
  const copyOf = (given) => (given ? { __proto__: null, ...given } : given);
  for (const name of Credentials ? ["get", "create"] : []) {
    replace(Credentials.prototype, name, (run, all, given) => {
      const options = { __proto__: null, ...given[0] };
      const key = (options.publicKey = copyOf(options.publicKey));
      const site = key?.rp ? (key.rp = copyOf(key.rp)) : key;
      const named = key?.rp ? "id" : "rpId";
      if (site?.[named] !== undefined) site[named] = `${site[named]}`;
      const isOwn = site?.[named] === undefined || apply(endsWith, `.${hostname}`, [`.${site[named]}`]);
      return isOwn && !options.identity ? apply(run, all, [options]) : Promise.reject(new DOMException("This sign-in was not allowed.", "NotAllowedError"));
    });
  }

  const { stringify } = JSON;
  const { then } = Promise.prototype;
  const { slice } = String.prototype;
  const getterOf = ({ prototype }, name) => getOwnPropertyDescriptor(prototype, name).get;
  const readDetail = getterOf(CustomEvent, "detail");
  const [listen, dispatch] = [addEventListener.bind(globalThis), dispatchEvent.bind(globalThis)];
  const longestText = 20_000;
  let lastId = 0;

  const ask = (kind, server, text, answer) => {
    const id = ++lastId;
    listen(`${sign}${id}`, (event) => answer(apply(readDetail, event, []) === true), { __proto__: null, once: true });
    const detail = stringify({ __proto__: null, id, kind, server, text: apply(slice, text, [0, longestText]) });
    dispatch(new CustomEvent(sign, { __proto__: null, detail }));
  };

  holdClosings((address, text, answer) => ask("closing", address, text, answer));

  /** No gate sees how the browser fetches such a worker, whose address can say something. */
  const holdWorkers = () => {
    if (!Workers) return;
    const { document, navigator, Node, URL, trustedTypes } = globalThis;
    const [readBase, readAddress, readWorkers] = [getterOf(Node, "baseURI"), getterOf(URL, "href"), getterOf(Navigator, "serviceWorker")];
    const [readPolicy, { isScriptURL }, { createScriptURL }, { toString }] = [getterOf(TrustedTypePolicyFactory, "defaultPolicy"), trustedTypes, TrustedTypePolicy.prototype, TrustedScriptURL.prototype];
    const isFixed = (script) => apply(isScriptURL, trustedTypes, [script]);
    /** As the browser will take it: a page may have a policy that puts another address in its place. */
    const fixed = (script) => {
      const policy = !isFixed(script) && apply(readPolicy, trustedTypes, []);
      return policy ? apply(createScriptURL, policy, [`${script}`]) : isFixed(script) ? script : `${script}`;
    };
    const addressOf = (script) => apply(readAddress, new URL(isFixed(script) ? apply(toString, script, []) : script, apply(readBase, document, [])), []);
    replace(Workers.prototype, "register", (run, workers, given) => new Promise((resolve, reject) => {
      const script = fixed(given[0]);
      const address = addressOf(script);
      const isSame = () => addressOf(script) === address && (isFixed(script) || !apply(readPolicy, trustedTypes, [])) && workers === apply(readWorkers, navigator, []);
      ask("worker", address, "", (isAllowed) => {
        if (isAllowed && isSame()) apply(then, apply(run, workers, [script, given[1]]), [resolve, reject]);
        else reject(new DOMException("This worker was not allowed.", "SecurityError"));
      });
    }));
  };

  if (!Call) return holdWorkers();
  const { isView } = ArrayBuffer;
  const { getConfiguration } = Call.prototype;
  const readState = getterOf(Channel, "readyState");
  const serversOf = (call) => {
    const { iceServers = [] } = apply(getConfiguration, call, []);
    let text = "";
    for (let server = 0; server < iceServers.length; server++) {
      const { urls } = iceServers[server];
      if (typeof urls === "string") text += `${urls} `;
      else for (let place = 0; place < urls.length; place++) text += `${urls[place]} `;
    }
    return text;
  };
  /** A description or a candidate, as it was when it was judged. */
  const describedIn = (given) => {
    if (typeof given !== "object" || given === null) return given;
    const { type, sdp, candidate, sdpMid, sdpMLineIndex, usernameFragment } = given;
    const [sdpText, candidateText] = [sdp, candidate].map((text) => (text === undefined || text === null ? undefined : `${text}`));
    return { __proto__: null, type, sdp: sdpText, candidate: candidateText, sdpMid, sdpMLineIndex, usernameFragment };
  };

  /** By call and by channel, what it was told last: pages rely on the order. */
  const orders = new WeakMap();
  const [lastOf, setLast] = [orders.get.bind(orders), orders.set.bind(orders)];

  for (const name of ["setLocalDescription", "setRemoteDescription", "addIceCandidate"]) {
    replace(Call.prototype, name, (run, call, given) => {
      const done = new Promise((resolve, reject) => {
        const copy = describedIn(given[0]);
        const text = name === "setLocalDescription" ? "" : `${copy?.sdp ?? ""}\n${copy?.candidate ?? ""}`;
        ask("call", serversOf(call), text, (isAllowed) => {
          const args = given.length > 1 ? [copy, given[1], given[2]] : given.length > 0 ? [copy] : [];
          if (isAllowed) apply(then, apply(run, call, args), [resolve, reject]);
          else reject(new DOMException("The call was not allowed.", "NotAllowedError"));
        });
      });
      setLast(call, done);
      return done;
    });
  }
  // Many a page asks for its answer without waiting until the offer is taken.
  for (const name of ["createOffer", "createAnswer"]) {
    replace(Call.prototype, name, (run, call, given) => {
      const goOn = () => apply(run, call, given);
      const before = lastOf(call);
      return before ? apply(then, before, [goOn, goOn]) : goOn();
    });
  }

  /** The page may write its next message into the same bytes. */
  const bytesNow = (data) => {
    if (isView(data)) return new Bytes(new Bytes(data.buffer, data.byteOffset, data.byteLength));
    return data instanceof ArrayBuffer ? new Bytes(new Bytes(data)) : data;
  };
  replace(Channel.prototype, "send", (run, channel, given) => {
    // That fails at once.
    if (apply(readState, channel, []) !== "open" || given.length === 0) return apply(run, channel, given);
    const data = bytesNow(given[0]);
    const asked = new Promise((resolve) => ask("message", "", typeof data === "string" ? data : "(signs that can't be read)", resolve));
    const before = lastOf(channel);
    const send = (isAllowed) => {
      // It may be closed by now.
      if (isAllowed && apply(readState, channel, []) === "open") apply(run, channel, [data]);
    };
    setLast(channel, apply(then, before ? apply(then, before, [() => asked]) : asked, [send]));
  });

  /** Else it would look for a way to others before it is told to. */
  const withoutHaste = (given) => [{ ...given[0], iceCandidatePoolSize: 0 }];
  replace(Call.prototype, "setConfiguration", (run, call, given) => apply(run, call, withoutHaste(given)));
  const value = new Proxy(Call, { __proto__: null, construct: (_call, given, target) => construct(Call, withoutHaste(given), target) });
  const places = [[Call.prototype, "constructor"], [globalThis, "RTCPeerConnection"], [globalThis, "webkitRTCPeerConnection"]];
  for (const [owner, name] of places) if (name in owner) defineProperty(owner, name, { __proto__: null, value, writable: true, configurable: true });
  holdWorkers();
})();
