import { useId } from "react";

const LARGE = { box: "0 0 148 148", circle: "M74 6a68 68 0 1 1-.01 0" };
const SMALL = { box: "0 0 44 44", circle: "M22 3.5a18.5 18.5 0 1 1-.01 0" };

/** The marks of a score out of 100; none for an unknown one. Whoever uses it says the score in words. */
export function Dial({ score, small = false }: { score: number | null; small?: boolean }) {
  const share = useId();
  const { box, circle } = small ? SMALL : LARGE;
  return (
    <svg viewBox={box} aria-hidden="true">
      <mask id={share}>
        <path
          className="share"
          pathLength="100"
          style={{ strokeDasharray: `${score ?? 0} 100` }}
          d={circle}
        />
      </mask>
      <path pathLength="100" d={circle} />
      <path className="points" pathLength="100" mask={`url(#${share})`} d={circle} />
    </svg>
  );
}
