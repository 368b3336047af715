import { testEveryMoment } from '../../../../testing/runs/disturbed/testEveryMoment'

testEveryMoment({ provider: 'openai', hasSafetyChecks: true })
