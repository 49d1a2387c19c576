/** The host names its socket's path in the page by a `<meta>` of this name. Without it, there is no host. */
export const hostSocketMetaName = "daravor-host-socket";

/** Begins the part of the address in which the host hands over the pass. Browsers send that part to no server. */
export const hostPassMark = "#pass=";
/** Shows the pass to the host. For the socket, it stands in place of the protocol. */
export const hostPassHeader = "x-daravor-pass";
/** Answers 204 to a page that shows a pass of its own browser. */
export const passPath = "/pass";
/** Where a browser is sent that has no pass, to learn how it gets one. */
export const lockedPath = "/locked";
