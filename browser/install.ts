type Installer = () => void;

/** Installs a page's modules in their order. One that fails is logged and the next goes on. */
export function installInOrder(modules: ReadonlyArray<readonly [name: string, install: Installer]>): void {
  for (const [name, install] of modules) {
    try {
      install();
    } catch (error) {
      console.error(`[KT] ${name} failed to install`, error);
    }
  }
}
