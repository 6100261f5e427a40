/*
 * Draws a chart of paired bars with title, base line and legend into the current page of a PDF
 * layout. Everything is placed from `layout.y`, which drawChart moves down step by step and leaves
 * below the legend for whatever follows.
 */
import {
  draw,
  drawPdfRule,
  drawPdfText,
  ensureRoom,
  fonts,
  lineHeight,
  margin,
  type PdfLayout,
  points,
  textWidth,
} from './pdf-page'

export interface PdfChartBar {
  readonly first: number
  readonly second: number
  readonly label: string
}

/** Pairs of bars, such as money in and money out for each month. */
export interface PdfBarChart {
  readonly firstLabel: string
  readonly secondLabel: string
  readonly bars: readonly PdfChartBar[]
  readonly title: string
}

const barHeight = 120
/**
 * Covers all the steps down in drawChart: 6 + 14 + 120 + 26, and on A4 another 14.5 + 4, make
 * 184.5. It must grow with them.
 */
const chartHeight = 185
const indigo = '0.19 0.18 0.51 rg'
const grey = '0.62 0.62 0.62 rg'
const black = '0 0 0 rg'

/** It stays on one page with what needs so much room `below` it. */
export function drawChart(layout: PdfLayout, chart: PdfBarChart, below: number): void {
  const { format } = layout
  // Comes before any drawing, since a new page resets `layout.y`.
  ensureRoom(layout, chartHeight + below)
  layout.y -= 6
  drawPdfText(layout, fonts.monoBold, format.fontSize, margin, layout.y, chart.title)
  layout.y -= 14

  const baseLine = layout.y - barHeight
  drawBars(layout, chart.bars, baseLine)
  drawPdfRule(layout, margin, format.width - margin, baseLine, 0.5)

  layout.y = baseLine - 26
  drawLegend(layout, indigo, margin, chart.firstLabel)
  drawLegend(layout, grey, 150, chart.secondLabel)
  layout.y -= lineHeight(format) + 4
}

function drawBars(layout: PdfLayout, bars: readonly PdfChartBar[], baseLine: number): void {
  // Starting at 1 avoids a division by zero when all values are 0.
  const largest = bars.reduce((max, { first, second }) => Math.max(max, first, second), 1)
  const slot = textWidth(layout.format) / bars.length
  // Each slot has 0.12 free on the left, two bars of 0.32 and 0.24 free on the right. Twelve pairs
  // on A4 get slots of 42.94 points and bars of 13.74.
  const barWidth = 0.32 * slot
  bars.forEach(({ first, second, label }, index) => {
    const x = margin + index * slot + 0.12 * slot
    const drawBar = (color: string, fromX: number, value: number) =>
      draw(layout, `${color} ${points(fromX, baseLine, barWidth, (barHeight * value) / largest)} re f`)
    drawBar(indigo, x, first)
    drawBar(grey, x + barWidth, second)
    // Text is filled with the current colour, so without this the label would be grey.
    draw(layout, black)
    drawPdfText(layout, fonts.sans, 7.5, x, baseLine - 11, label)
  })
}

function drawLegend(layout: PdfLayout, color: string, x: number, label: string): void {
  // The square takes 8 points and the label starts at 12; black is restored for the text.
  draw(layout, `${color} ${points(x, layout.y - 1)} 8 8 re f ${black}`)
  drawPdfText(layout, fonts.sans, 8, x + 12, layout.y, label)
}
