/** What the owner looks at in the workbench, as coding programs on the bridge may read it. */
export class SidekickContext {
  readonly #activeFolder: () => string;
  readonly #fields = new Map<string, { value: unknown; folder: string }>();

  constructor(activeFolder: () => string) {
    this.#activeFolder = activeFolder;
  }

  update(fields: Readonly<Record<string, unknown>>): void {
    const folder = this.#activeFolder();
    for (const [name, value] of Object.entries(fields)) this.#fields.set(name, { value, folder });
  }

  /** What came while one of those projects was open. */
  read(isMeant: (folder: string) => boolean): Readonly<Record<string, unknown>> {
    return Object.fromEntries([...this.#fields].filter(([, { folder }]) => isMeant(folder)).map(([name, { value }]) => [name, value]));
  }
}
