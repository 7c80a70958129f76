import { expect, test } from "vitest";
import { readChartConfiguration } from "./readChartConfiguration.ts";

test("a configuration for the library's version 2 keeps its meaning", () => {
  const data = { datasets: [] };
  const old = {
    type: "horizontalBar",
    data,
    options: {
      title: { display: true, text: "Sales", fontSize: 20 },
      legend: { position: "right", labels: { fontColor: "red" } },
      tooltips: { enabled: false },
      scales: {
        xAxes: [
          { stacked: true, ticks: { beginAtZero: true, fontColor: "blue" } },
          { id: "far", position: "top" },
        ],
        yAxes: [{ gridLines: { display: false }, scaleLabel: { display: true, labelString: "Month" } }],
      },
    },
  };
  expect(readChartConfiguration(old)).toMatchObject({
    type: "bar",
    data,
    options: {
      indexAxis: "y",
      plugins: {
        title: { display: true, text: "Sales", font: { size: 20 } },
        legend: { position: "right", labels: { color: "red" } },
        tooltip: { enabled: false },
      },
      scales: {
        x: { axis: "x", stacked: true, beginAtZero: true, ticks: { color: "blue" } },
        far: { axis: "x", position: "top" },
        y: { axis: "y", grid: { display: false }, title: { display: true, text: "Month" } },
      },
    },
  });
});

test("one for the present version is left alone", () => {
  const present = { type: "line", data: { datasets: [] }, options: { scales: { y: { min: 1 } } } };
  expect(readChartConfiguration(present)).toBe(present);
});
