/*
 * Draws the application's two kinds of button, one with text and one with an icon alone. Both pass
 * the native properties on. `type` stands before them, so a caller can still ask for "submit",
 * while the class names stand after and are joined with the caller's.
 */
import type { ComponentProps } from "react";
import { classNames } from "./class-names.ts";
import { Icon } from "./icon.tsx";
import type { IconName } from "./icons.ts";

export interface ButtonProps extends ComponentProps<"button"> {
  /**
   * Without a look, the plain "button" class stands alone.
   */
  look?: "primary" | "quiet" | "danger";
  small?: boolean;
  icon?: IconName;
}

/** A button with a text. */
export function Button({ look, small, icon, className, children, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      className={classNames("button", look && `button-${look}`, small && "button-small", className)}
    >
      {icon && <Icon name={icon} size={16} />}
      {children}
    </button>
  );
}

/**
 * Both native names are left out, so `label` is the one source for them.
 */
export interface IconButtonProps extends Omit<ComponentProps<"button">, "aria-label" | "title"> {
  icon: IconName;
  /** Its name and its tooltip. */
  label: string;
  small?: boolean;
}

/** A button that shows a picture alone. */
export function IconButton({ icon, label, small, className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      aria-label={label}
      title={label}
      className={classNames("icon-button", small && "icon-button-small", className)}
    >
      <Icon name={icon} size={small ? 16 : 20} />
    </button>
  );
}
