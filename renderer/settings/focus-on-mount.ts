/** For a field that the user has just asked for, as its `ref`. */
export function focusOnMount(field: HTMLInputElement | null): void {
  field?.focus();
}
