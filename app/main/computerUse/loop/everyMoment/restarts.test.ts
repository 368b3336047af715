import { testEveryMoment } from '../../../../testing/runs/disturbed/testEveryMoment'

testEveryMoment({ provider: 'openai', restartsAtCards: true, autonomousMode: true })
