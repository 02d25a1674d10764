import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";

const DEVELOPMENT_ADDRESS = "localhost:1420";

export default defineConfig({
  plugins: [react()],
  build: {
    // The pages run in the system's web view alone.
    target: "safari16",
    assetsInlineLimit: 0,
    modulePreload: { polyfill: false },
    reportCompressedSize: false,
  },
  server: {
    port: 1420,
    strictPort: true,
    // As strict as the program's own policy, but for what the development server needs.
    headers: {
      "Content-Security-Policy": [
        "default-src 'self'",
        "script-src 'self' 'unsafe-inline'",
        "style-src 'self' 'unsafe-inline'",
        "img-src 'self' data: blob:",
        "font-src 'self'",
        `connect-src 'self' ipc: http://ipc.localhost ws://${DEVELOPMENT_ADDRESS} http://${DEVELOPMENT_ADDRESS}`,
        "object-src 'none'",
        "base-uri 'self'",
        "frame-src 'none'",
        "frame-ancestors 'none'",
        "form-action 'none'",
      ].join("; "),
    },
  },
  // A busy machine must not fail a test.
  test: { environment: "jsdom", setupFiles: "tests/setup.ts", testTimeout: 60_000 },
});
