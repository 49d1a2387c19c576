/** A small, complete page of a test site. */
export function page(title: string, body: string): string {
  // Both values go into the markup as they are, so a body may bring tags and scripts, and a caller
  // must clean any text taken from a request.
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  body { font: 16px/1.5 system-ui, sans-serif; max-width: 720px; margin: 32px auto; padding: 0 16px; color: #222; }
  form { display: grid; gap: 12px; max-width: 320px; }
  label { display: grid; gap: 4px; }
  input, select, button { font: inherit; padding: 8px; }
</style>
</head>
<body>${body}</body>
</html>`;
}
