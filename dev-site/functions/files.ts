import {
  ADD_PRIVATE_FILES,
  AddonFilesAddParams,
  AddonFilesAnswer,
  AddonFilesEntry,
  AddonFilesGetParams,
  AddonFilesPrivateFilesInfo,
  GET_FILES,
  GET_PRIVATE_FILES_INFO,
} from '../../src/addon/files/site-functions';
import { Refusal, Sent, UserCallContext, UserFunctions } from '../call';
import { draftFolder } from '../files/store';
import { PRIVATE_FILES, SITE_FILES, SchoolFolder } from '../school/files';

export const FILE_FUNCTIONS: UserFunctions = {
  [GET_FILES]: (params: Sent<AddonFilesGetParams>, context): AddonFilesAnswer => ({
    files: params.component === 'user' ? listPrivate(params, context) : listOfSite(params, context),
  }),
  [GET_PRIVATE_FILES_INFO]: ({ userid }: { userid: string }, context): AddonFilesPrivateFilesInfo => {
    if (Number(userid) !== context.user.id) {
      throw new Refusal('nopermissions', 'These are the files of somebody else.');
    }
    const { state } = context;
    const paths = Object.values(getPrivatePaths(context)).flat();

    return {
      filecount: paths.length,
      filesizewithoutreferences: paths.reduce((size, path) => size + state.files.get(path).content.length, 0),
    };
  },
  [ADD_PRIVATE_FILES]: ({ draftid }: Sent<AddonFilesAddParams>, { state, user }): null => {
    const draft = state.files.list(draftFolder(user.id, Number(draftid)));
    if (!draft.length) {
      throw new Refusal('nofile', 'No file has come.');
    }
    draft.forEach(path =>
      state.files.add(privateFolder(user.id), {
        ...state.files.get(path),
        filename: path.slice(path.lastIndexOf('/') + 1),
      }),
    );

    return null;
  },
};

function listPrivate(params: Sent<AddonFilesGetParams>, context: UserCallContext): AddonFilesEntry[] {
  const { state, user, root } = context;
  const { contextid, filepath } = params;
  // The ids of folders contain the user's id as their context.
  const owner = Number(contextid === '-1' ? params.instanceid : contextid);
  if (owner !== user.id) {
    throw new Refusal('nopermissions', 'These are the files of somebody else.');
  }
  const place = { contextid: user.id, component: 'user', filearea: 'private', itemid: 0 };
  const paths = getPrivatePaths(context);
  const isTop = ['', '/'].includes(filepath);
  const folders = isTop ? Object.keys(paths).filter(folder => folder !== '/') : [];

  return [
    ...folders.map(folder => ({
      ...place,
      isdir: true,
      filepath: folder,
      filename: folder.replaceAll('/', ''),
    })),
    ...(paths[isTop ? '/' : filepath] ?? []).map(path => ({
      ...place,
      isdir: false,
      ...state.files.describe(path, root),
      filename: path.slice(path.lastIndexOf('/') + 1),
    })),
  ];
}

/** The paths of the user's own files, by folder. */
function getPrivatePaths({ state, user }: UserCallContext): Record<string, string[]> {
  const { files, folders } = PRIVATE_FILES[user.id] ?? { files: [], folders: {} };
  const top = privateFolder(user.id);

  return {
    '/': [...files.map(name => `${top}/${name}`), ...state.files.list(top)],
    ...Object.fromEntries(
      Object.entries(folders).map(([folder, names]) => [
        `/${folder}/`,
        names.map(name => `${top}/${folder}/${name}`),
      ]),
    ),
  };
}

function listOfSite(
  { contextid }: Sent<AddonFilesGetParams>,
  { state, root }: UserCallContext,
): AddonFilesEntry[] {
  const folder = findFolder(SITE_FILES, Number(contextid));
  if (!folder) {
    throw new Refusal('invalidrecord', 'This folder does not exist.');
  }
  const { component, filearea, files, folders } = folder;

  return [
    ...folders.map(one => ({
      isdir: true,
      contextid: one.contextid,
      component: one.component,
      filearea: one.filearea,
      itemid: 0,
      filepath: one.filepath,
      filename: one.name,
    })),
    ...files.map(filename => ({
      isdir: false,
      contextid: folder.contextid,
      component,
      filearea,
      itemid: 0,
      ...state.files.describe(`/${contextid}/${component}/${filearea}/0/${filename}`, root),
      filename,
    })),
  ];
}

function findFolder(folder: SchoolFolder, contextid: number): SchoolFolder | undefined {
  return folder.contextid === contextid
    ? folder
    : folder.folders.map(one => findFolder(one, contextid)).find(one => one);
}

function privateFolder(userId: number): string {
  return `/${userId}/user/private/0`;
}
