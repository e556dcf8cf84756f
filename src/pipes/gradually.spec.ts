import { CoreGraduallyPipe } from './gradually';

it('shows a long list little by little, including entries that are added later', async () => {
  const pipe = new CoreGraduallyPipe();
  const list = Array.from({ length: 50 }, (_, i) => i);
  expect(pipe.transform(list)).toHaveLength(20);
  await vi.waitFor(() => expect(pipe.transform(list)).toEqual(list));
  list.push(50);
  await vi.waitFor(() => expect(pipe.transform(list)).toEqual(list));
  expect(pipe.transform(list.slice(0, 3))).toHaveLength(3);
});
