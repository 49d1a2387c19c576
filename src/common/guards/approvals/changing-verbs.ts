/** English verbs that change something. Old sites, and links in mails, do these as soon as they are opened; whatever else a link invites to, it opens a page. */
const inLinks = "accept|approve|cancel|confirm|deactivate|disable|leave(?! an? )|log ?out|reject|revoke|sign ?out|unsubscribe|vote";
const inAddresses = "buy|delete|enable|pay|purchase|remove|subscribe|unfollow|withdraw";
/** On a button they may as well only close a notice or stop a film. */
const inAddressesAlone = "activate|close|decline|destroy|dismiss|freeze|mute|optin|optout|order|pause|suspend|terminate|toggle|unlock";
const onButtons =
  "add|apply|archive|assign|authori[sz]e|ban|bid|block|book|charge|check ?(?:in|out)|connect|create|deploy|discard|disconnect|donate|download|export|follow|import|install|invite|"
  + "join|leave|like|mark|merge|move|order(?: now)?$|place|post|publish|refund|register|rename|reply|request|reserve|reset|restore|run|save|schedule|send|sign up|start|stop|submit|"
  + "take|transfer|uninstall|update|upgrade|upload";

export const doneByAddress = `(?:${inLinks}|${inAddresses}|${inAddressesAlone})`;
export const doneByButton = `(?:${inLinks}|${inAddresses}|${onButtons})(?![\\p{L}\\p{N}-])`;
