/**
 * The number and the words with which a page ends a connection leave past every gate: they wait for what `ask` answers, and after a no, it ends without
 * them. A plain end is free. To be called before the page's own scripts, which may put something else in the place of all that is taken here.
 */
export default (ask) => {
  // It takes such words in many ways, and sites do without it: many a browser has none.
  delete globalThis.WebSocketStream;
  const { WebSocket: Socket, WeakSet, Proxy } = globalThis;
  if (!Socket) return;
  const { apply } = Reflect;
  const { round } = Math;
  const { defineProperty, getOwnPropertyDescriptor } = Object;
  const [readState, readAddress] = ["readyState", "url"].map((name) => getOwnPropertyDescriptor(Socket.prototype, name).get);
  const asked = new WeakSet();
  const [wasAsked, noteAsked] = [asked.has.bind(asked), asked.add.bind(asked)];

  const close = (run, socket, given) => {
    const number = given[0] === undefined ? undefined : round(given[0]);
    const words = given[1] === undefined ? "" : `${given[1]}`;
    const tellsNumber = number >= 3000 && number <= 4999;
    const isOpen = apply(readState, socket, []) === 1;
    if (isOpen && wasAsked(socket)) return;
    // Whoever leaves the page can't wait for an answer.
    const moment = globalThis.event?.type;
    const isLeaving = moment === "beforeunload" || moment === "pagehide" || moment === "unload";
    if (isOpen && isLeaving && (tellsNumber || words !== "")) return apply(run, socket, []);
    const end = () => apply(run, socket, words !== "" ? [number, words] : number === undefined ? [] : [number]);
    if (!isOpen || (!tellsNumber && words === "")) return end();
    noteAsked(socket);
    ask(apply(readAddress, socket, []), `Closes the connection with: ${number ?? ""} ${words}`, (isAllowed) => (isAllowed ? end() : apply(run, socket, [])));
  };
  const property = getOwnPropertyDescriptor(Socket.prototype, "close");
  defineProperty(Socket.prototype, "close", { __proto__: null, ...property, value: new Proxy(property.value, { __proto__: null, apply: close }) });
};
