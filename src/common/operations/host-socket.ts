/** The host names its socket's path in the page by a `<meta>` of this name. Without it, there is no host. */
export const hostSocketMetaName = "daravor-host-socket";
