// The one road to the core. What the pages ask of a feature stands in its file in features/.

/** Every command with its arguments and answer. Each feature adds its own; here are those of the window itself. */
export interface Commands {
  "plugin:window|minimize"(args: { label: string }): void;
  "plugin:window|toggle_maximize"(args: { label: string }): void;
  "plugin:window|close"(args: { label: string }): void;
  "plugin:window|start_dragging"(args: { label: string }): void;
}

/** What the core tells by itself. Each feature adds its own. */
export interface Events {
  /** A page that something outside the window asks for. */
  "app://open-page": string;
  /** Whether the window has the focus. */
  "window://focus": boolean;
}

declare global {
  interface Window {
    /** Put there by the window before any script runs. */
    core: {
      invoke(command: string, args?: object): Promise<unknown>;
      listen(event: string, handler: (payload: unknown) => void): () => void;
    };
  }
}

/** Carries out a command of the core. Rejects with the error's text. */
export async function invoke<Name extends keyof Commands>(
  command: Name,
  ...args: Parameters<Commands[Name]>
): Promise<ReturnType<Commands[Name]>> {
  return (await window.core.invoke(command, args[0])) as ReturnType<Commands[Name]>;
}

/** Hears of an event until the returned function is called. */
export function listen<Name extends keyof Events>(
  event: Name,
  handler: (payload: Events[Name]) => void,
): () => void {
  return window.core.listen(event, handler as (payload: unknown) => void);
}

/** Asks something of the window itself. A request that fails is dropped. */
export function askWindow(request: "minimize" | "toggle_maximize" | "close" | "start_dragging") {
  invoke(`plugin:window|${request}`, { label: "main" }).catch(() => {});
}

/** What to show of a caught error. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
