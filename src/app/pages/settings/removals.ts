import { computed, type Ref, reactive } from 'vue';

/** A list whose items go at once, and come back when they can't be removed: such a person can still watch. */
export function useRemovals<Item>(items: Ref<Item[] | undefined>, keyOf: (item: Item) => string) {
  const leaving = reactive(new Set<string>());
  return {
    shown: computed(() => items.value?.filter((item) => !leaving.has(keyOf(item)))),
    /** The request answers whether it has worked. */
    async remove(key: string, request: () => Promise<boolean>): Promise<void> {
      leaving.add(key);
      if (await request()) items.value = items.value?.filter((item) => keyOf(item) !== key);
      leaving.delete(key);
    },
  };
}
