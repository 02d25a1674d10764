import { useId, type ComponentProps, type ReactNode } from "react";

interface Props extends Omit<ComponentProps<"input">, "id" | "name" | "children"> {
  name: string;
  hint?: ReactNode;
  /** Buttons beside the field. */
  children?: ReactNode;
}

/** A row to type something into. What it does not know itself goes to its field. */
export function FieldSetting({ name, hint, children, className = "wide", ...more }: Props) {
  const id = useId();
  const field = (
    <input
      id={id}
      className={`field ${className}`}
      aria-describedby={`${id}about`}
      {...more}
    />
  );
  return (
    <div className="setting">
      <div>
        <label htmlFor={id}>
          <strong>{name}</strong>
        </label>
        <div id={`${id}about`}>{hint && <small>{hint}</small>}</div>
      </div>
      {children ? (
        <span className="actions">
          {field}
          {children}
        </span>
      ) : (
        field
      )}
    </div>
  );
}
