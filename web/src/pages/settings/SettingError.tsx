import { useStore } from "../../core/store";
import { ErrorText } from "../../parts/ErrorText";
import { settings } from "../../stores/settings";

/** Why the last change of a setting was refused. */
export function SettingError({ of }: { of: string }) {
  const error = useStore(settings, (state) => (state.errorKey === of ? state.error : null));
  return <ErrorText>{error}</ErrorText>;
}
