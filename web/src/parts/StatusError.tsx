import { useStore } from "../core/store";
import { protection } from "../stores/protection";
import { ErrorText } from "./ErrorText";

/** Why the protection's status could not be read, and that the shown one is old. */
export function StatusError() {
  const { error, errorOf, loaded } = useStore(protection, (state) => state);
  if (error === null || errorOf !== null) return null;
  return (
    <ErrorText>
      {loaded ? `This is how it stood before. It could not be read again: ${error}` : error}
    </ErrorText>
  );
}
