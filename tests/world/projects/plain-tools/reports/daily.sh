#!/bin/sh
python stock/count.py > reports/today.txt
