import { ShelfGroupInfo } from './library_models.ts';
import { LibraryOfflineException } from './library_offline_exception.ts';

/** The reader's groups, kept on the device or by the service. */
export interface ShelfGroups {
  /** Gives the group that has the name, if there is one. */
  create(name: string): Promise<ShelfGroupInfo>;
  rename(id: string, name: string): Promise<ShelfGroupInfo>;
  /** Its books stay in the library. */
  delete(id: string): Promise<void>;
  /** Moves a book into a group, or out of every group without one. */
  move(libraryId: string, groupId: string | undefined): Promise<void>;
}

const mostGroups = 50;
export const longestGroupName = 20;

/** The trimmed name; its length counts characters as the reader sees them in a text, not in storage. */
function checkGroupName(name: string): string {
  const trimmed = name.trim();
  const length = [...trimmed].length;
  if (length < 1 || length > longestGroupName)
    throw new LibraryOfflineException('组名须为 1～20 个字符', 'Group names must have 1–20 characters.');
  return trimmed;
}

/** The group that has the name, else a new one for the end of the list. */
export function groupNamed(groups: readonly ShelfGroupInfo[], name: string, newId: string): ShelfGroupInfo {
  const newName = checkGroupName(name);
  if (groups.length >= mostGroups)
    throw new LibraryOfflineException('分组数量已达上限', 'You have reached the group limit.');
  return groups.find((group) => group.name === newName) ?? new ShelfGroupInfo(newId, newName, groups.length, 0);
}

/** The group under its new name, in the list with the others. */
export function renamed(groups: readonly ShelfGroupInfo[], id: string, name: string): readonly ShelfGroupInfo[] {
  if (!groups.some((group) => group.id === id)) throw new LibraryOfflineException('分组不存在', 'Group not found.');
  const newName = checkGroupName(name);
  if (groups.some((group) => group.id !== id && group.name === newName))
    throw new LibraryOfflineException('组名已存在', 'A group already has this name.');
  return groups.map((group) => (group.id === id ? group.copyWith({ name: newName }) : group));
}
