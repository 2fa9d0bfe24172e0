/** Whether the server refuses an invitation because the plan allows no more people. */
export const isUserLimitError = (message = ''): boolean => /^user limit reached|user quota exceeded/i.test(message);
