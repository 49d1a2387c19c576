// Runs among the page's own scripts, where they leave their marks.
(() => {
  // The body and two levels below it, since frameworks tend to leave their keys on the element in
  // which they are mounted.
  const roots = [...document.querySelectorAll("body, body > *, body > * > *")].slice(0, 200);
  // Goes by the names of properties set on the elements: `__reactContainer$x1` matches by its
  // start, whatever follows.
  const hasKey = (pattern) => roots.some((element) => Object.keys(element).some((key) => pattern.test(key)));
  const has = (selector) => document.querySelector(selector) !== null;
  // Several signs may hold at once, as React does beside Next.js. `knownFrameworks` searches this
  // source for the names, so a name must stand here literally to be accepted.
  const signs = {
    React: "React" in window || hasKey(/^__react|^_reactRoot/),
    "Next.js": "__NEXT_DATA__" in window || "__next_f" in window,
    Remix: "__remixContext" in window,
    Gatsby: has("#___gatsby"),
    Preact: hasKey(/^__k$/),
    Vue: "Vue" in window || hasKey(/^__vue/),
    Nuxt: "__NUXT__" in window,
    Angular: has("[ng-version]"),
    AngularJS: "angular" in window,
    Svelte: has("[class*=svelte-]"),
    SvelteKit: has("[data-sveltekit-preload-data]"),
    Astro: has("astro-island"),
    htmx: "htmx" in window,
    "Alpine.js": "Alpine" in window,
    jQuery: "jQuery" in window,
    Bootstrap: "bootstrap" in window,
    "Tailwind CSS": has("[class*='flex'][class*='px-'], [class*='text-sm'][class*='py-']"),
    Shopify: "Shopify" in window,
    WordPress: has("link[href*='/wp-content/'], script[src*='/wp-content/']"),
  };
  return Object.keys(signs).filter((name) => signs[name]);
})()
