import { AddonQtypeDdMarkerQuestion } from '../ddmarker/question';
import { drawZones } from '../ddmarker/zones';
import { AddonQtypeDdwtosQuestion } from '../ddwtos/question';
import { AddonQtypeDdFixedPlace, AddonQtypeDdFixedPlaces } from './fixed-places';
import type { AddonQtypeDdItem } from './question';

const makeItem = (choice: number, group = 1, count = 1): AddonQtypeDdItem => ({
  choice,
  group,
  count,
  text: '',
  label: '',
});

/** Three places of the first group, and one of the second, in which there are two of the only item. */
function makePlaces(
  type: typeof AddonQtypeDdFixedPlaces<AddonQtypeDdFixedPlace>,
  values: string[],
  isReadOnly = false,
) {
  const groups = [1, 1, 1, 2];
  const places = groups.map((group, index) => ({
    no: index + 1,
    group,
    label: '',
    name: `p${index + 1}`,
    value: values[index],
  }));
  const drag = new type([makeItem(1), makeItem(2), makeItem(1, 2, 2)], places, isReadOnly);

  return {
    drag,
    read: () => drag.fields.map(({ value }) => value).join(),
    /** Items are letters, places are numbers, and "-" is the room beside the items. */
    tap(taps: string): void {
      for (const tap of taps) {
        if (tap === '-') {
          drag.takeBack();
        } else if (/\d/.test(tap)) {
          drag.press(places[Number(tap) - 1]);
        } else {
          drag.choose(drag.items['abc'.indexOf(tap)]);
        }
      }
    },
  };
}

describe('questions whose items are put somewhere', () => {
  it.each([
    ['an item goes to its place', 'a1', '1,,,'],
    ['another item is chosen instead', 'ab1', '2,,,'],
    ['a second tap leaves it alone', 'aa1', ',,,'],
    ['a placed item moves on', 'a112', ',1,,'],
    ['an item takes the place of another, which is at home again', 'a1b1a2', '2,1,,'],
    ['what lay there before has no part in it any more', 'a1b2122b3', ',1,2,'],
    ['a placed item goes home', 'a11-', ',,,'],
    ['one that is at home stays there', 'a-1', ',,,'],
    ['places take their own group only', 'a41', ',,,'],
  ])('%s', (_title, taps, result) => {
    const { tap, read } = makePlaces(AddonQtypeDdFixedPlaces, ['', '', '', '']);
    tap(taps);

    expect(read()).toBe(result);
  });

  it('words wait for a place that fits, and leave a 0 behind', () => {
    const { tap, read } = makePlaces(AddonQtypeDdwtosQuestion, ['0', '0', '0', '0']);
    tap('a41');
    expect(read()).toBe('1,0,0,0');

    tap('1-');
    expect(read()).toBe('0,0,0,0');
  });

  it.each([
    [AddonQtypeDdFixedPlaces, false, '1,1,9,1'],
    [AddonQtypeDdwtosQuestion, false, '1,0,0,1'],
    [AddonQtypeDdwtosQuestion, true, '1,1,9,1'],
  ])('%o, over: %s, has for items that are not there: %s', (type, isReadOnly, result) => {
    expect(makePlaces(type, ['1', '1', '9', '1'], isReadOnly).read()).toBe(result);
  });

  it('markers change only where they are moved', () => {
    const makeMarker = (value: string, count: number) => ({ ...makeItem(1, 1, count), name: 'c1', value });
    const [flower, leaf] = [makeMarker('', 1), makeMarker('210.5,7;30,40', Infinity)];
    const drag = new AddonQtypeDdMarkerQuestion([flower, leaf], false);

    drag.choose(flower);
    drag.put({ x: 1, y: 2 });
    drag.put({ x: 5, y: 5 });
    expect([flower.value, drag.isAtHome(flower), drag.isAtHome(leaf)]).toEqual(['1,2', false, true]);

    drag.choose(leaf, drag.places[1]);
    drag.put({ x: 0, y: 9 });
    expect(leaf.value).toBe('210.5,7;0,9');

    drag.choose(
      flower,
      drag.places.find(({ item }) => item === flower),
    );
    drag.takeBack();
    expect([flower.value, drag.isAtHome(flower)]).toEqual(['', true]);
  });

  it.each([
    ['circle', '50,60;10', { x: 50, y: 60 }],
    ['circle', '50, 60; 10', undefined],
    ['rectangle', '10,20;30,40', { x: 25, y: 40 }],
    ['rectangle', '90,20;30,40', undefined],
    ['polygon', '0,0;10,0;500,5;10,20', { x: 5, y: 10 }],
    ['polygon', '0,0;10,0;500,5', undefined],
    ['star', '1,2;3', undefined],
  ])('a zone is shown where it is on the picture: %s %s', (shape, coords, centre) => {
    const zones = drawZones([{ markertext: '', shape, coords }], { width: 100, height: 100 });

    expect(zones[0]?.centre).toEqual(centre);
  });
});
