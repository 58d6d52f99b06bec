declare global {
  interface Window {
    /** Notes what a module did, for whoever looks into a drive afterwards. */
    KTDiag?: { log(module: string, message: string, data?: object): void };
  }
}

// eslint-disable-next-line unicorn/require-module-specifiers -- Only a module can declare global names, and this one imports nothing yet.
export {};
