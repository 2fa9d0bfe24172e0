import { computed, type Ref, reactive, shallowRef, watch } from 'vue';

// The page may be left and opened anew while the server is slow, so these outlive it.
const leaving = reactive(new Set<string>());
const removed = shallowRef<{ key: string }>();

/**
 * A list whose items go at once, and come back when they can't be removed: such a person can still watch. All lists
 * need keys of their own.
 */
export function useRemovals<Item>(items: Ref<Item[] | undefined>, keyOf: (item: Item) => string) {
  watch(
    removed,
    (last) => {
      items.value = items.value?.filter((item) => keyOf(item) !== last?.key);
    },
    { flush: 'sync' },
  );
  return {
    shown: computed(() => items.value?.filter((item) => !leaving.has(keyOf(item)))),
    /** The request answers whether it has worked. */
    async remove(item: Item, request: () => Promise<boolean>): Promise<void> {
      const key = keyOf(item);
      leaving.add(key);
      if (await request()) removed.value = { key };
      leaving.delete(key);
    },
  };
}
