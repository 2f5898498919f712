@echo off
rem PowerShell forbids npm by default. This starts the same.
cd /d "%~dp0"
node workshop\start.mjs %*
if errorlevel 1 pause
