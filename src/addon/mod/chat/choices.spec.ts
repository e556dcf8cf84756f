import { testChoices } from '@testing/choices';
import { AddonModChatSessionsPage } from './pages/sessions/sessions';

const BIOLOGY = 2;
const LABORATORY = { chatId: 4232, cmId: 232 };
const [MORNING, EVENING] = [11, 12];

testChoices({
  'the past sessions of a group': () => ({
    page: AddonModChatSessionsPage,
    params: { courseId: BIOLOGY, ...LABORATORY },
    choices: [MORNING, EVENING],
    isReady: ({ loaded }: AddonModChatSessionsPage) => loaded,
    choose: (page: AddonModChatSessionsPage, groupId) => page.choose({ groupId }),
    read: ({ sessions }: AddonModChatSessionsPage) =>
      sessions.contents?.map(({ sessionstart }) => sessionstart).join(' '),
  }),
});
