import { invoke } from "./call";
import { createStore } from "./store";

/** Whether there is a cloud service: this build may have none. Asked for once before anything is drawn. */
export const cloudService = createStore({ exists: true }, ({ set }) => ({
  ask: () => invoke("has_cloud_service").then((exists) => set({ exists }), () => {}),
}));
