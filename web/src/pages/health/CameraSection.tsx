import type { Camera } from "../../core/features/deviceHealth";
import { useStore } from "../../core/store";
import { protection } from "../../stores/protection";
import { HealthSection } from "./HealthSection";

export function CameraSection({ camera }: { camera: Camera }) {
  const alert = useStore(protection, ({ modules }) => modules.find(({ id }) => id === "webcam"));
  const items = camera.cameras.map((each) => ({ ...each, facts: [] }));
  return (
    <HealthSection name="Camera" reading={camera} items={items}>
      {items.length > 0 && (
        <small className="aside">
          As Device Manager reports it. The camera was not turned on for this check.
          {alert &&
            (alert.status === "active"
              ? " Webcam Alert is on: you are told when an app uses it."
              : " Webcam Alert is off: you are not told when an app uses it.")}
        </small>
      )}
    </HealthSection>
  );
}
