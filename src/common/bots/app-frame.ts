/** The host's address for the empty page in which a bot's app runs. */
export const appFramePath = "/bot-app";

/** What the empty page says to the window around it when it can take an app, followed by its key. */
export const appFrameReady = "daravor-app-frame-ready";

/** No origin of its own, so neither the studio's keys nor its storage are in reach. */
export const appFrameSandbox = "allow-scripts allow-forms allow-modals";

/** Nothing gets in or out but by messages to the studio. */
export const appFramePolicy = [
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  "img-src data: blob:",
  "font-src data:",
  "media-src data: blob:",
  "form-action 'none'",
  "base-uri 'none'",
].join("; ");

/**
 * The empty page. It writes the app that it is given over itself. The port that comes with the app stays for the app's
 * first script, which takes it away before any other runs. `key` is an expression for what only the empty page knows.
 */
export const appFramePage = (key = "location.search"): string => `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="content-security-policy" content="${appFramePolicy}">
<meta name="color-scheme" content="dark">
<title>App</title>
<script>
  addEventListener("message", ({ data, ports, source }) => {
    if (source !== parent) return;
    // Later, as the app's scripts would find the port in the event that still runs.
    setTimeout(() => {
      globalThis.studioPort = ports[0];
      document.open();
      document.write(data);
      document.close();
    });
  });
  parent.postMessage("${appFrameReady}" + ${key}, "*");
</script>
`;
