/*
 * Gathers what the arisan pages can ask for under one object, in which each action's name leads to
 * a function wrapped as a read or a write. The rules stay in those functions: createArisan, for
 * one, checks the rights itself.
 */
import { read, write } from '../../app/door'
import { setUpQuickArisan } from '../../setup/quick-arisan'
import { loadArisanDetail, loadArisanForm, loadArisanList, loadArisanPart } from './answers/arisan-pages'
import { loadDrawWinner, loadPayoutQuestion, loadRoundPage } from './answers/round-page'
import { createArisanGroup, switchGroupLocation } from './arisan-group'
import { createArisan } from './create-arisan'
import { issueArisanRoundDeposits, payArisanDepositsInCash } from './deposits'
import { payOutArisanRound } from './payouts'
import { chooseArisanTurn, drawArisanRound } from './turns'

/**
 * Handlers take the context first and the page's arguments after it. Those written out here narrow
 * what goes in or comes back: switchGroup passes on the database alone.
 */
export const arisan = {
  list: read(loadArisanList),
  form: read(loadArisanForm),
  create: write(createArisan),
  quickSetUp: write(setUpQuickArisan),
  detail: read(loadArisanDetail),
  partOf: read(loadArisanPart),

  round: read(loadRoundPage),
  issueDeposits: write(issueArisanRoundDeposits),
  takeCash: write(payArisanDepositsInCash),
  /** The page never names the random value. */
  draw: write((context, roundId: string) => drawArisanRound(context, roundId).id),
  drawWinner: read(loadDrawWinner),
  chooseTurn: write(chooseArisanTurn),
  payoutQuestion: read(loadPayoutQuestion),
  payOut: write(payOutArisanRound),

  createGroup: write(createArisanGroup),
  switchGroup: write(({ db }, locationId: string) => switchGroupLocation(db, locationId)),
}
