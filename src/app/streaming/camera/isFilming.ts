import { ref } from 'vue';

/** Whether this computer is a camera now. */
export const isFilming = ref(false);
