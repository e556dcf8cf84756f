import type { CoreNavParams } from '@providers/navigator';
import { isOn } from '@providers/utils/utils/flags';

/** The parameters of the pages of a tag. Its id identifies the tag, or its name and collection. */
export interface CoreTagPageParams {
  tagId: number;
  tagName: string;
  collectionId: number;
  /** 0 for all areas. */
  areaId: number;
  fromContextId: number;
  contextId: number;
  recursive: boolean;
}

export function readTagParams(params: CoreNavParams): CoreTagPageParams {
  return {
    tagId: params.get('tagId') || 0,
    tagName: params.get('tagName') || '',
    collectionId: params.get('collectionId') || 0,
    areaId: params.get('areaId') || 0,
    fromContextId: params.get('fromContextId') || 0,
    contextId: params.get('contextId') || 0,
    recursive: isOn(params.get('recursive') ?? true),
  };
}

/** Returns the parameters in the order in which the functions of `CoreTagProvider` take them. */
export function getIndexArguments(
  params: CoreTagPageParams,
): [number, string, number, number, number, number, boolean] {
  const { tagId, tagName, collectionId, areaId, fromContextId, contextId, recursive } = params;

  return [tagId, tagName, collectionId, areaId, fromContextId, contextId, recursive];
}
