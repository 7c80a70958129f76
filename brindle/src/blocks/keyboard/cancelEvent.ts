/** Keeps an event from the browser and from everything around the editor. */
export function cancelEvent(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
