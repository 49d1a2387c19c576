/** What a browser sees that hasn't been let in yet. */
export const refusalPage = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=device-width" />
    <meta name="color-scheme" content="dark" />
    <title>The studio needs its full address</title>
    <style>
      body { display: grid; place-content: center; min-height: 90vh; margin: 0 1.5rem; font: 1rem/1.6 system-ui; }
      main { max-width: 34rem; }
      h1 { font-size: 1.25rem; }
    </style>
  </head>
  <body>
    <main>
      <h1>The studio needs its full address</h1>
      <p>The terminal in which the studio runs shows it now, in its last line. Copy it into this browser: it works once.</p>
      <p>Or take it from a browser that the studio is open in: Settings, Devices, “Another browser”.</p>
    </main>
  </body>
</html>
`;

/** After a link on another page the browser keeps the cookie back; a second step from here brings it. */
export const detourPage = `<!doctype html><title>The studio</title><meta http-equiv="refresh" content="0; url=/" />`;
