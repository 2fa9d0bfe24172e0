/** Waking the display can itself send a mouse move, one that goes nowhere. */
export const isRealInput = (event: Pick<Event, 'type'> & Partial<Pick<MouseEvent, 'movementX' | 'movementY'>>) =>
  !(/^(mouse|pointer)move$/.test(event.type) && !event.movementX && !event.movementY);
